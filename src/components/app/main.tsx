import { createTRPCClient } from '@trpc/client';
import { createRoot } from 'react-dom/client';
import type { Procedures } from '../../node/rpc/router.ts';
import { socketPort } from './rpc/connect.ts';
import { portLink } from './rpc/port-link.ts';
import './styles.css';

const client = createTRPCClient<Procedures>({ links: [portLink(socketPort(`ws://${location.host}/`))] });

const root = createRoot(document.getElementById('root') as HTMLElement);
const version = await client.app.version.query();
root.render(<h1>Tolvanex {version}</h1>);
