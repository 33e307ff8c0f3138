/** Why the backend can't be shared on the local network, as a sentence for the person. */
export class ShareError extends Error {
  override readonly name = "ShareError";
}
