/** Values per encoder frame. */
export const HIDDEN_SIZE = 512
export const NUM_SPEAKERS = 8
/** Spectrogram frames (10 ms) per encoder frame. */
export const SUBSAMPLING = 8

/** Lengths count encoder frames. */
export const OFFLINE_CACHE_CONFIG = {
  hiddenSize: HIDDEN_SIZE,
  numSpeakers: NUM_SPEAKERS,
  subsampling: SUBSAMPLING,
  fifoLength: 40,
  /** The fewest frames that move to the cache once the FIFO overflows. */
  updatePeriod: 300,
  cacheLength: 264,
  silenceFramesPerSpeaker: 1,
  /** The floor of every probability inside a frame score. */
  scoreThreshold: 0.25,
  latestFramesBoost: 0.05,
  // Shares of the frames that a compressed cache has for each speaker.
  minPositiveRate: 0.5,
  strongBoostRate: 0.75,
  weakBoostRate: 1.5,
}

export type SpeakerCacheConfig = typeof OFFLINE_CACHE_CONFIG
