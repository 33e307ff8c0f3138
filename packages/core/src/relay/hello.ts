import { z } from "zod";
import { parseJson } from "../loose-values.ts";

/** What a guest tells about itself. More members may come with it. */
export const Hello = z.looseObject({
  name: z
    .string()
    .max(100)
    .refine((name) => name.trim() !== ""),
  version: z.string().max(50),
});
export type Hello = z.infer<typeof Hello>;

const MAX_HELLO_BYTES = 4096;

/** Null when the bytes are no hello. */
export function readHello(payload: Uint8Array): Hello | null {
  if (payload.length > MAX_HELLO_BYTES) return null;
  const hello = Hello.safeParse(parseJson(new TextDecoder().decode(payload)));
  return hello.success ? hello.data : null;
}
