import { interpolate } from "../../secrets/interpolate.ts";
import type { Services } from "../services.ts";

/** Fills the references to secrets and variables in a text of the settings. */
export async function resolveRefs({ secrets, platform }: Services, text: string): Promise<string> {
  const { value } = await interpolate(text, {
    secret: (id) => secrets.forSettings(id),
    env: (name) => platform.env[name],
  });
  return value;
}
