/** Protects texts so that only the same person on the same computer can read them. */
export interface StringEncryption {
  encrypt(text: string): Promise<string>;
  /** Fails for what it didn't make. */
  decrypt(encrypted: string): Promise<string>;
}
