import type { ConnectorEntry } from "./connector-form.ts";
import type { ConnectorPreset } from "./connector-presets.ts";
import { type ConnectorSecrets, slugJoin } from "./connector-secrets.ts";
import type { PersonalInput } from "./personal-connector-actions.ts";

/** What the person gave for a service. */
export interface PresetValues {
  readonly name: string;
  readonly token: string;
  readonly fields: Readonly<Record<string, string>>;
  readonly platform: string | undefined;
}

/** The name, or the first of "name-2", "name-3"… that is free. */
export function uniqueName(base: string, taken: ReadonlySet<string>): string {
  let name = base;
  for (let count = 2; taken.has(name); count += 1) name = `${base}-${count}`;
  return name;
}

/** For everybody, with the token among the secrets. */
export function presetConnectorEntry(
  { id, token: asked, server }: ConnectorPreset,
  { name, token, fields, platform = "" }: PresetValues,
  secrets: ConnectorSecrets,
): ConnectorEntry {
  const secretRef = asked
    ? secrets.add({
        id: slugJoin("mcp", name),
        label: `${asked.label} for ${name}`,
        kind: /key/i.test(asked.label) ? "api_key" : "token",
        value: token.trim(),
      })
    : "";
  return { ...server({ secretRef, fields, platform }), preset: id };
}

/** For everybody, once an admin signed in with the service. */
export const oauthPresetConfig = ({ id, oauth }: ConnectorPreset): ConnectorEntry => ({
  type: "http",
  url: oauth?.url,
  auth: "oauth",
  preset: id,
});

/** For the person alone: the server keeps all values encrypted, so the token goes in as it is. */
export function personalPresetInput(
  { oauth, server }: ConnectorPreset,
  { name, token, fields, platform = "" }: PresetValues,
  signingIn: boolean,
): PersonalInput {
  if (signingIn && oauth) return { name, type: "http", url: oauth.url, auth: "oauth" };
  return { name, ...server({ secretRef: token.trim(), fields, platform }) };
}
