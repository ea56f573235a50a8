import type { Settings } from '../../../shared/records/settings.ts';

export type SecretName =
  | 'leetify.token'
  | 'youtube.refreshToken'
  | 'youtube.accessToken'
  | 'steamAuth.refreshToken'
  | 'matchHistory.authCode'
  | 'openRouterApiKey';

type Place = {
  name: SecretName;
  key: string;
  field?: string;
  /** Already encrypted by the system, as base64. */
  encrypted?: true;
};

/** Where older versions kept secrets in the settings, and where the window's forms put them still. */
const places: readonly Place[] = [
  { name: 'leetify.token', key: 'leetify', field: 'token' },
  { name: 'youtube.refreshToken', key: 'youtube', field: 'refreshToken' },
  { name: 'youtube.accessToken', key: 'youtube', field: 'accessToken' },
  { name: 'steamAuth.refreshToken', key: 'steamAuth', field: 'refreshTokenEnc', encrypted: true },
  { name: 'matchHistory.authCode', key: 'matchHistory', field: 'authCodeEnc', encrypted: true },
  { name: 'openRouterApiKey', key: 'openRouterApiKey' },
];

export type FoundSecret = { name: SecretName; value: string; encrypted: boolean };

type Values = Record<string, unknown>;

/** Takes the secrets out of a settings record. An empty one stands for its removal. */
export function separateSecrets(settings: Settings): { plain: Settings; secrets: FoundSecret[] } {
  const plain: Values = { ...settings };
  const secrets: FoundSecret[] = [];
  for (const { name, key, field, encrypted = false } of places) {
    const holder = field === undefined ? plain : plain[key];
    const place = field ?? key;
    if (typeof holder !== 'object' || holder === null || !(place in holder)) continue;
    const { [place]: value, ...rest } = holder as Values;
    if (field === undefined) delete plain[key];
    else plain[key] = rest;
    secrets.push({ name, value: typeof value === 'string' ? value : '', encrypted });
  }
  return { plain, secrets };
}

/** The secrets that go when a settings key goes. */
export const secretsOfKey = (key: string) => places.filter((place) => place.key === key).map(({ name }) => name);
