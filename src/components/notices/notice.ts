export type NoticeTone = 'info' | 'success' | 'warning' | 'error' | 'working';
export type NoticeIconName = 'storage' | 'import' | 'clip' | 'convert' | 'package';

export type NoticeAction =
  | { type: 'reveal'; label: string; path: string }
  | { type: 'open-url'; label: string; url: string }
  | { type: 'open-settings'; label: string; section: string }
  | { type: 'run'; label: string; run(): unknown };

export type Notice = {
  key: string;
  tone: NoticeTone;
  title: string;
  detail?: string;
  icon?: NoticeIconName;
  action?: NoticeAction;
  /** The error as it came, for whoever points at the notice. */
  rawError?: string;
  /** The match it is about. */
  videoPath?: string;
  /** 0 to 1. */
  progress?: number;
  /** Wall-clock ms. */
  updatedAt: number;
  /** The list was open while it stood there. */
  seen: boolean;
  /** Null: it stays until dismissed. */
  ttlMs: number | null;
};

export type NoticeOptions = Partial<Omit<Notice, 'tone' | 'title' | 'updatedAt' | 'seen'>>;
export type NoticeChange = Partial<Pick<Notice, 'title' | 'detail' | 'action' | 'progress'>>;

export type NoticeBand = 'needs' | 'working' | 'done';

export const bandOf = ({ tone }: Notice): NoticeBand =>
  tone === 'working' ? 'working' : tone === 'warning' || tone === 'error' ? 'needs' : 'done';
