/**
 * Ties each audio MIME type to the words for it and to its file extensions. The type comes from
 * the keys of `AUDIO_NAMES`, so a format added there doesn't compile until `AUDIO_EXTENSIONS` has
 * it too.
 */
export type AudioMime = keyof typeof AUDIO_NAMES;

export const AUDIO_NAMES = {
  "audio/mpeg": "an MP3",
  "audio/wav": "a WAV",
  "audio/ogg": "an Ogg",
  "audio/flac": "a FLAC",
  "audio/mp4": "an M4A",
  "audio/aac": "an AAC",
  "audio/webm": "a WebM",
} as const;

/** The first is the one that files get. */
export const AUDIO_EXTENSIONS: Readonly<Record<AudioMime, readonly [string, ...string[]]>> = {
  "audio/mpeg": ["mp3"],
  "audio/wav": ["wav"],
  "audio/ogg": ["ogg", "opus", "oga"],
  "audio/flac": ["flac"],
  "audio/mp4": ["m4a", "mp4"],
  "audio/aac": ["aac"],
  "audio/webm": ["webm", "weba"],
};
