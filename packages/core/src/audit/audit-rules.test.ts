/*
 * Checks what the audit rules put into the activity log without running any procedure. A few
 * settings, one account and one stored secret make up the world that env shows to the rules. The
 * drafts helper looks up the entry of a procedure, lets it read the state before, and then has it
 * describe the call. Results have to be handed in by the test where a rule reads them.
 */
import type { UserSummary } from "@velmora/protocol/accounts";
import { ADMIN_PROCEDURES } from "@velmora/protocol/rpc/access";
import { SettingsSchema } from "@velmora/protocol/settings";
import { expect, test } from "vitest";
import type { AuditDraft } from "./audit-draft.ts";
import { type AuditEnv, isSkip } from "./audit-rule.ts";
import { AUDIT_RULES, auditEntry } from "./audit-rules.ts";

const bob: UserSummary = {
  id: "1",
  username: "bob",
  name: "Bob",
  role: "pending",
  avatar: null,
  mustChangePassword: false,
  hasPassword: true,
  disabled: false,
  safeguards: "inherit",
  createdAt: 1,
  lastActiveAt: null,
};
const local = { id: "local", type: "ollama", name: "Local", baseUrl: "http://pc:11434" };
/**
 * Parsing fills in the defaults, on which some tests lean: an update channel of stable and 90 days
 * of audit retention. The override of local/old is hidden so that a reset has something to show
 * again.
 */
const settings = SettingsSchema.parse({
  providers: [local],
  mcpServers: { files: { command: "serve-files" }, web: { command: "serve-web" } },
  models: { overrides: { "local/old": { hidden: true } } },
  decisions: { services: [{ id: "jev", name: "Jev", baseUrl: "https://jev.example" }] },
});
const env: AuditEnv = {
  settings: () => settings,
  // Any other id gives null, which makes the rules fall back to the bare id.
  user: (id) => (id === "1" ? bob : null),
  secretIds: () => new Set(["known"]),
};

/** What a call leaves in the log, as the guard of the procedures asks for it. */
async function drafts(procedure: string, input: unknown, result?: unknown): Promise<AuditDraft[]> {
  const entry = auditEntry(procedure);
  if (!entry || isSkip(entry)) throw new Error(`${procedure} has no rule.`);
  // Has to come before describe, which gets the value. A rule without before leaves it undefined.
  const before = await entry.before?.(input, env);
  // A rule may return one draft, a list or undefined; wrapping and flattening turns these into one
  // list, empty for undefined.
  return [entry.describe({ input, result, before, env }) ?? []].flat();
}

test("every procedure for admins, and no other, has a rule or a reason to have none", () => {
  expect(Object.keys(AUDIT_RULES).sort()).toEqual([...ADMIN_PROCEDURES].sort());
});

/**
 * Paths are split at every slash, so models/overrides/local/hidden is the field hidden of the
 * model local. A model id with a slash in it, such as local/old, has to be given as an array.
 */
const set = (path: string, value: unknown) =>
  ["settings.set", { layer: "global", path: path.split("/"), value }] as const;
const reset = (path: string, layer = "global") =>
  ["settings.reset", { layer, path: path.split("/") }] as const;
const { files, web } = settings.mcpServers;

// Several drafts of one call are joined by a bar. In the first case files is equal on both sides,
// mail is new and web is gone, which makes two drafts. The update channel of 61 characters is one
// over the length that is shown, so its summary has no arrow.
test.each([
  [set("mcpServers", { files, mail: {} }), "Added connector mail|Removed connector web"],
  [set("mcpServers", { files, web }), "Saved connectors (no change)"],
  [set("mcpServers/files", { command: "other" }), "Changed connector files"],
  [set("mcpServers/files/env", { KEY: "secret" }), "Changed connector files"],
  [reset("mcpServers/web"), "Removed connector web"],
  [set("enabledPlugins/a@b", false), "Disabled plugin a@b for everyone"],
  [reset("enabledPlugins/a@b"), "Plugin a@b follows its default again"],
  [set("extraKnownMarketplaces/x", {}), "Changed extraKnownMarketplaces.x"],
  [set("models/overrides/local/hidden", true), "Hid model local"],
  [set("models/overrides/local/contextLength", 5), "Changed settings of model local"],
  [set("providers", []), "Changed text provider settings (providers)"],
  [set("server/updateChannel", "beta"), "Changed server.updateChannel: stable → beta"],
  [set("server/updateChannel", "x".repeat(61)), "Changed server.updateChannel"],
  [set("capabilities/webSearch/apiKey", "abc"), "Changed capabilities.webSearch.apiKey"],
  [set("cloud/github", { clientId: "x" }), "Changed cloud.github"],
  [reset("audit/retentionDays"), "Reset audit.retentionDays"],
])("%j is told as %s", async ([procedure, input], summaries) => {
  const told = await drafts(procedure, input);
  expect(told.map(({ summary }) => summary).join("|")).toBe(summaries);
});

test("a change of settings keeps what was there, and where", async () => {
  const ref = { layer: "local", path: ["models", "overrides", "local/old"] };
  expect(await drafts("settings.reset", ref)).toEqual([
    {
      kind: "model.unhidden",
      target: "local/old",
      summary: "Showed model local/old",
      detail: { family: "text", layer: "local" },
    },
  ]);
  expect(await drafts(...reset("audit/retentionDays"))).toMatchObject([
    { kind: "limits.changed", detail: { path: "audit.retentionDays", reset: true, from: 90 } },
  ]);
  // authKey differs too, but its name marks it as a possible secret, so only signup may be listed.
  const signup = { ...settings.server, signup: "open", authKey: "secret" };
  expect(await drafts(...set("server", signup))).toMatchObject([
    { kind: "settings.changed", detail: { fields: "signup" } },
  ]);
});

test("accounts are called by their name, and each kind of change has its own event", async () => {
  // Four fields differ and three drafts come out, since name and safeguards share one. The drafts
  // keep the username bob, whatever the new name is.
  const changed = { ...bob, role: "user", name: "Robert", safeguards: "on", disabled: true };
  expect(await drafts("users.update", { id: "1" }, changed)).toMatchObject([
    { kind: "account.role_changed", target: "bob", summary: "Approved bob as user" },
    { kind: "account.disabled", summary: "Disabled the account bob" },
    {
      summary: "Changed name and safeguards of bob",
      detail: { fields: "name, safeguards", safeguards: "on" },
    },
  ]);
  // The limits are in the input only; the rule compares the account before with the result, and
  // these are equal.
  expect(await drafts("users.update", { id: "1", limits: {} }, bob)).toEqual([]);
  expect(await drafts("users.delete", { id: "gone" })).toMatchObject([
    { target: "gone", detail: { role: null } },
  ]);
});

test("providers tell which fields changed, and of a key only that it did", async () => {
  // Two key fields are filled, yet they are told as one apiKey. The empty headers equal what the
  // parsed settings hold.
  const draft = { ...local, name: "Box", apiKey: "secret", apiKeyFromEnv: "KEY", headers: {} };
  expect(await drafts("providers.save", draft)).toMatchObject([
    {
      kind: "provider.changed",
      summary: "Changed provider Box",
      detail: { family: "text", type: "ollama", host: "pc", fields: "name, apiKey" },
    },
  ]);
  const added = { ...draft, id: "new", preset: "flux", enabled: false };
  expect(await drafts("imageProviders.save", added)).toMatchObject([
    { summary: "Added image provider Box", detail: { type: "flux", enabled: false } },
  ]);
  expect(await drafts("providers.remove", { id: "local" })).toMatchObject([
    { summary: "Removed provider Local", detail: { type: "ollama" } },
  ]);
  const service = { name: "Jev 2", type: "systemone", baseUrl: "https://jev.example" };
  expect(await drafts("decisions.saveService", { ...service, id: "jev" })).toMatchObject([
    { kind: "provider.changed", target: "jev", detail: { host: "jev.example", fields: "name" } },
  ]);
  // Without an id nothing saved can match, so the name stands in as the target.
  expect(await drafts("decisions.saveService", service)).toMatchObject([
    { kind: "provider.added", target: "Jev 2" },
  ]);
});

test("a secret that was there is replaced, and skills are counted", async () => {
  const secret = (id: string) => drafts("secrets.set", { id, kind: "token", value: "secret" });
  expect([...(await secret("known")), ...(await secret("new"))]).toMatchObject([
    { kind: "secret.rotated", summary: "Replaced the value of the secret known" },
    { kind: "secret.created", summary: "Stored the secret new" },
  ]);
  const install = async (installed: string[]) =>
    (await drafts("skills.install", { source: "a/b" }, { installed }))[0]?.summary;
  expect([await install([]), await install(["x"]), await install(["x", "y"])]).toEqual([
    "Installed no skills",
    "Installed 1 skill",
    "Installed 2 skills",
  ]);
});
