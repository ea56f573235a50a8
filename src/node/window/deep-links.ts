type Needs = {
  pairCoach(code: string): void;
  claimShare(code: string): void;
  joinTeam(code: string): void;
  warn(message: string): void;
};

/** Hands the code of a `tolvanex:` link to the service it is meant for. */
export function createDeepLinkRouter({ pairCoach, claimShare, joinTeam, warn }: Needs) {
  // Any web page may offer a link: a plain record would also answer to names such as `__proto__`.
  const routes = new Map([
    ['coach/pair', pairCoach],
    ['coach/claim', claimShare],
    ['team/join', joinTeam],
    ['team/', joinTeam],
    ['team', joinTeam],
  ]);
  return (link: string) => {
    const url = URL.parse(link);
    if (url?.protocol !== 'tolvanex:') return warn(`Ignoring malformed deep link: ${link}`);
    const route = url.host + url.pathname;
    const open = routes.get(route);
    if (!open) return warn(`Unrecognized deep link route: ${route}`);
    open(url.searchParams.get('code')?.trim() ?? '');
  };
}
