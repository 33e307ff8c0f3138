/*
 * Validates one grant or withdrawal at a time, with `kind` choosing the fields that apply and
 * `allowed` telling which of the two it is.
 */
import { z } from "zod";
import { AbsoluteUrl } from "./absolute-url.ts";

/**
 * Connectors and http entries share these bounds.
 */
const Id = z.string().min(1).max(64);

/** What a person allows the server to use of this computer, or takes back. */
export const LendingChange = z.discriminatedUnion("kind", [
  z.object({ kind: z.literal("scratch"), allowed: z.boolean() }),
  z.object({ kind: z.literal("home"), allowed: z.boolean() }),
  z.object({ kind: z.literal("ssh"), host: z.string().min(1).max(255), allowed: z.boolean() }),
  z.object({
    kind: z.literal("connector"),
    id: Id,
    name: z.string().max(80).default(""),
    command: z.string().max(4096).optional(),
    args: z
      .array(z.string().max(8192))
      .max(200)
      .default(() => []),
    envKeys: z
      .array(z.string().max(200))
      .max(200)
      .default(() => []),
    allowed: z.boolean(),
  }),
  z.object({
    kind: z.literal("http"),
    id: Id,
    baseUrl: AbsoluteUrl.max(2048).optional(),
    allowed: z.boolean(),
  }),
]);
/**
 * The parsed form: a connector's `name`, `args` and `envKeys` are present even when the input left
 * them out.
 */
export type LendingChange = z.infer<typeof LendingChange>;
