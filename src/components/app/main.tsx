import { createRoot } from 'react-dom/client';
import { client } from './rpc/procedures.ts';
import './styles.css';

const root = createRoot(document.getElementById('root') as HTMLElement);
const version = await client.app.version.query();
root.render(<h1>Tolvanex {version}</h1>);
