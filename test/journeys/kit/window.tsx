import { createRoot } from 'react-dom/client';
import '../../../src/components/app/styles.css';
import { KitPage } from '../../../src/components/kit/kit-page.tsx';

createRoot(document.getElementById('root') as HTMLElement).render(<KitPage />);
