type Needs = { tell(title: string, body: string): void };

/** Nothing fetches the videos of team mates yet. */
export const serveTeamStream = async () => new Response('Not available in this version', { status: 404 });

/** Coaching has no service yet: its links are answered with just that. */
export class CoachingManager {
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  start() {}

  shutdown() {}

  handleDeepLinkCode(_code: string) {
    this.needs.tell("Coaching isn't available yet", "This version can't connect you with a coach.");
  }

  handleDeepLinkShareCode(_code: string) {
    this.needs.tell("Coaching isn't available yet", "This version can't fetch a shared match.");
  }
}

/** Teams have no service yet either. */
export class TeamCloudSync {
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  start() {}

  shutdown() {}

  handleDeepLinkCode(_code: string) {
    this.needs.tell("Teams aren't available yet", "This version can't join a team.");
  }
}
