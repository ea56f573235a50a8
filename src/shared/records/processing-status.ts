/** Progress of the match save under way. */
export type ProcessingStatus = {
  isProcessing: boolean;
  isPaused: boolean;
  /** Slowed while CS2 runs. */
  isPaced: boolean;
  /** 0 to 100, like those of the two streams. */
  progress: number;
  video: number;
  audio: number;
  total: number;
  stage: 'idle' | 'processing';
  ffmpegProgress?: {
    timemark: string;
    percent: number;
    frames: number;
    currentFps: number;
    currentKbps: number;
  };
};
