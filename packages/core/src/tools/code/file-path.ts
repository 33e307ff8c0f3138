/*
 * Gives the file tools one shared schema for path arguments.
 */
import { z } from "zod";

export const FilePath = z
  .string()
  .describe("The file's path: relative to the workspace root, or absolute.");
