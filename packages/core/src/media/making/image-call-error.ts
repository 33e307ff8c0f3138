/**
 * A call for media that can't be met. The message is for the model that made the call, which tells
 * the person.
 */
export class ImageCallError extends Error {
  override readonly name = "ImageCallError";
}
