/*
 * Builds the rules for saving and removing providers, for text and for image providers, which
 * differ in wording and in the settings list they live in. Both rules first look for the saved
 * provider by its id. On a save, whether it was found decides between an addition and a change,
 * and changedFields then names what differs.
 */
import type { AuditEnv, AuditRule } from "./audit-rule.ts";
import { hostOf } from "./redaction.ts";

interface WithId {
  readonly id: string;
}

interface Provider extends WithId {
  readonly type: string;
  readonly preset?: string | undefined;
  readonly name: string;
  readonly baseUrl: string;
  readonly enabled: boolean;
}

/** Models that write text, or those that make images, videos and sounds. */
type Family = "text" | "image";

const labels = { text: "provider", image: "image provider" } as const;
const settings = { text: "providers", image: "imageProviders" } as const;

/** The rule of saving a provider. */
export function providerDraft(family: Family): AuditRule<Provider, unknown, Provider | undefined> {
  return {
    before: savedProvider(family),
    describe({ input, before }) {
      // Only the image family prefers a preset; a text provider is told by its type even if it has
      // one.
      const type = family === "image" ? (input.preset ?? input.type) : input.type;
      const detail = { family, type, host: hostOf(input.baseUrl) };
      const what = `${labels[family]} ${input.name}`;
      if (!before) {
        return {
          kind: "provider.added",
          target: input.id,
          summary: `Added ${what}`,
          detail: { ...detail, enabled: input.enabled },
        };
      }
      return {
        kind: "provider.changed",
        target: input.id,
        summary: `Changed ${what}`,
        detail: { ...detail, fields: changedFields(input, before).join(", ") || null },
      };
    },
  };
}

export function providerRemoval(family: Family): AuditRule<WithId, unknown, Provider | undefined> {
  return {
    before: savedProvider(family),
    describe: ({ input: { id }, before }) => ({
      kind: "provider.removed",
      target: id,
      summary: `Removed ${labels[family]} ${before?.name ?? id}`,
      detail: { family, type: before?.type ?? null },
    }),
  };
}

const savedProvider =
  (family: Family) =>
  ({ id }: WithId, env: AuditEnv): Provider | undefined => {
    const saved: readonly Provider[] = env.settings()[settings[family]];
    return saved.find((provider) => provider.id === id);
  };

const KEY_SOURCES = ["apiKey", "apiKeyFromEnv", "apiKeyFromProvider"];

/** The names of the fields that a draft changes. A key is only ever named, whatever its source. */
export function changedFields(draft: object, saved: object | undefined): string[] {
  if (!saved) return [];
  const before = new Map<string, unknown>(Object.entries(saved));
  // A draft with the name Box, an apiKey and an apiKeyFromEnv over a saved name Local gives name
  // and apiKey. Fields that only the saved object has are not looked at.
  const changed = Object.entries(draft).flatMap(([field, value]) => {
    if (field === "id" || value === undefined) return [];
    // A filled key counts as changed without a comparison; an empty one is passed over.
    if (KEY_SOURCES.includes(field)) return value ? ["apiKey"] : [];
    // Compared as JSON, so a different order of keys inside a value counts as a change.
    return JSON.stringify(value) === JSON.stringify(before.get(field)) ? [] : [field];
  });
  return [...new Set(changed)];
}
