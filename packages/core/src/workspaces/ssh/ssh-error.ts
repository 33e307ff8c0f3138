/** A host can't be reached or used. The message is a sentence for people. */
export class SshError extends Error {
  override readonly name = "SshError";
}
