/** A mask that can't be used. The message goes on from "The mask". */
export class MaskError extends Error {
  override readonly name = "MaskError";
}
