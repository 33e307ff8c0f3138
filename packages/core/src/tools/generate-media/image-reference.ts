import { z } from "zod";

/** The short id of a picture in the conversation. */
export const ImageReference = z
  .string()
  .regex(/^img_[0-9a-f]{8}$/)
  .describe("An image id like img_ab12cd34.");
