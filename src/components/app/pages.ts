import {
  BinocularsIcon,
  BombIcon,
  ChalkboardTeacherIcon,
  ChartLineUpIcon,
  FilmStripIcon,
  GearSixIcon,
  HouseIcon,
  type Icon,
  NotepadIcon,
  ScissorsIcon,
  SparkleIcon,
  TrophyIcon,
  UsersThreeIcon,
} from '@phosphor-icons/react';
import { screen, type Screen } from './screen.tsx';

export type Page = {
  label: string;
  /** Its address, after the `#`. */
  path: string;
  /** Pages without one have no place in the rail: others lead to them. */
  icon?: Icon;
  /** At the foot of the rail. */
  atFoot?: true;
  /** Missing while the page isn't built: the rail leaves it out, and its address leads home. */
  view?: Screen;
};

/**
 * Every page of the window, in the order of the rail. To add one, give it its view:
 *
 *     view: screen(async () => (await import('../notebook/notebook-page.tsx')).NotebookPage),
 */
export const pages = {
  /** Shares its address with the review page; the navigation state `home` tells them apart. */
  home: {
    label: 'Home',
    path: '/review',
    icon: HouseIcon,
    view: screen(async () => (await import('./start-page.tsx')).StartPage),
  },
  review: {
    label: 'Review',
    path: '/review/:videoId?',
    icon: FilmStripIcon,
    view: screen(async () => (await import('../video-player/review-page.tsx')).ReviewPage),
  },
  session: { label: 'Review session', path: '/session' },
  notes: { label: 'Notes', path: '/notes', icon: NotepadIcon },
  utility: { label: 'Utility', path: '/utility', icon: BombIcon },
  clips: { label: 'Clips', path: '/clips', icon: ScissorsIcon },
  analysis: { label: 'Analysis', path: '/analysis', icon: BinocularsIcon },
  stats: { label: 'Stats', path: '/stats', icon: ChartLineUpIcon },
  pros: { label: 'Pros', path: '/pros/:matchId?', icon: TrophyIcon },
  coaching: { label: 'Coaching', path: '/coaching', icon: ChalkboardTeacherIcon },
  team: { label: 'Team', path: '/team/:matchKey?', icon: UsersThreeIcon },
  board: { label: 'Live board', path: '/board/:roomId' },
  'whats-new': { label: 'New', path: '/new', icon: SparkleIcon, atFoot: true },
  settings: {
    label: 'Settings',
    path: '/settings/:section?',
    icon: GearSixIcon,
    atFoot: true,
    view: screen(async () => (await import('../settings/settings-page.tsx')).SettingsPage),
  },
} satisfies Record<string, Page>;

export type PageId = keyof typeof pages;

export const pageOf = (id: PageId): Page => pages[id];

/** Left of home and review page. It brings its own width, so that it can fold away. */
export const MatchList = screen(async () => (await import('../library/list/list-panel.tsx')).ListPanel);

const firstPart = (path: string) => path.split('/')[1];

/** The page at an address. */
export function pageAt({ pathname, state }: { pathname: string; state?: unknown }): PageId | undefined {
  const isHome = typeof state === 'object' && state !== null && 'home' in state;
  if (/^\/review\/?$/.test(pathname) && isHome) return 'home';
  const ids = Object.keys(pages) as PageId[];
  return ids.find((id) => id !== 'home' && firstPart(pages[id].path) === firstPart(pathname));
}
