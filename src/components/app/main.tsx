import { createRoot } from 'react-dom/client';
import { client } from './rpc/procedures.ts';
import './styles.css';

const root = createRoot(document.getElementById('root') as HTMLElement);

if (import.meta.env.DEV && location.hash === '#/kit') {
  const { KitPage } = await import('../kit/kit-page.tsx');
  root.render(<KitPage />);
} else {
  const version = await client.app.version.query();
  root.render(<h1>Tolvanex {version}</h1>);
}
