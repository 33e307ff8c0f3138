/** Turns the sound of one dictation into text. */
export interface SpeechEngine {
  /** Takes the next piece of sound: 16 kHz mono PCM in 16 bits, little-endian. */
  write(pcm: Buffer): void;
  /** Stops listening, and answers the whole text once the rest is heard; the same for every call. */
  finish(): Promise<string>;
  /** Ends at once and keeps nothing. */
  abort(): void;
}

export interface SpeechEvents {
  /** The whole text so far, each time it changes. */
  readonly onText: (text: string) => void;
  /** The engine has ended because of this. */
  readonly onError: (message: string) => void;
}
