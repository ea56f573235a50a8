import packageJson from '../../package.json' with { type: 'json' };

/** Each online service with the variable that sets its address. */
const variables = {
  lookup: 'TOLVANEX_LOOKUP_API_URL',
  content: 'TOLVANEX_CONTENT_URL',
  requests: 'TOLVANEX_REQUESTS_API_URL',
  team: 'TOLVANEX_TEAM_API_URL',
  coaching: 'TOLVANEX_COACH_API_URL',
  updates: 'TOLVANEX_UPDATE_URL',
  analytics: 'TOLVANEX_ANALYTICS_URL',
  logs: 'TOLVANEX_LOGS_URL',
  /** A page for people, where players help each other. */
  community: 'TOLVANEX_COMMUNITY_URL',
} as const;

/** Addresses without a slash at their end. An empty one: the service isn't there, and nothing is sent. */
export type Endpoints = Record<keyof typeof variables, string>;

type BuildConfiguration = Partial<Endpoints> & { analyticsToken?: string };

function isSafeAddress(address: string) {
  const url = URL.parse(address);
  if (url?.protocol === 'https:' || url?.protocol === 'wss:') return true;
  const isLoopback = /^(localhost|127(\.\d+){3}|\[::1\])$/.test(url?.hostname ?? '');
  return isLoopback && (url?.protocol === 'http:' || url?.protocol === 'ws:');
}

type Environment = Record<string, string | undefined>;

/** A release sets `endpoints` in package.json before it is built; a variable wins over it. */
const built: BuildConfiguration = packageJson.endpoints;

export function readEndpoints(warn: (message: string) => void, env: Environment = process.env, configured = built) {
  const read = ([service, variable]: [string, string]) => {
    const address = (env[variable] ?? configured[service as keyof Endpoints] ?? '').trim().replace(/\/+$/, '');
    if (!address || isSafeAddress(address)) return [service, address];
    warn(`The address of the ${service} service is left out: only https: and wss: are allowed.`);
    return [service, ''];
  };
  return Object.fromEntries(Object.entries(variables).map(read)) as Endpoints;
}

/** Tells the analytics service which project the app belongs to. */
export const analyticsToken = (env: Environment = process.env) =>
  env.TOLVANEX_ANALYTICS_TOKEN ?? built.analyticsToken ?? '';
