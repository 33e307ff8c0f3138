/*
 * Turns a write to the settings into drafts for the activity log. The first step of the path picks
 * the wording: connectors, plugins, model overrides and providers have their own, and what is left
 * goes to describeSetting. There, values from before and after are shown if they are small and
 * their path doesn't look secret; elsewhere they only serve to tell what happened. The result is a
 * list, because one write to the whole of mcpServers can add, change and remove several
 * connectors.
 */
import type { AuditKind } from "@velmora/protocol/audit";
import type { SettingsLayer, SettingsPath } from "@velmora/protocol/settings";
import { isPlainObject } from "../json-path.ts";
import type { AuditDraft } from "./audit-draft.ts";
import { secretPath, smallValue } from "./redaction.ts";

export interface SettingsChange {
  readonly operation: "set" | "reset";
  readonly layer: SettingsLayer;
  readonly path: SettingsPath;
  readonly before: unknown;
  /** Absent for a reset. */
  readonly after?: unknown;
}

/** Tells a change of the system's settings in the words of what was changed. */
export function describeSettingsChange(change: SettingsChange): AuditDraft[] {
  const { path } = change;
  const [section, second] = path;
  const where = path.join(".");
  const place = placeOf(change);
  switch (section) {
    case "mcpServers":
      return describeConnectors(change);
    case "enabledPlugins":
    case "extraKnownMarketplaces":
      // Only a path with exactly one step after the section is the switch of a plugin; other paths
      // get the general wording below.
      if (section === "enabledPlugins" && path.length === 2) return [describePlugin(change)];
      return [
        { kind: "plugin.changed", target: where, summary: `Changed ${where}`, detail: place },
      ];
    case "models":
    case "imageModels":
      if (second === "overrides" && path.length > 2) return [describeModel(change)];
      break;
    case "providers":
    case "imageProviders": {
      const family = section === "providers" ? "text" : "image";
      const summary = `Changed ${family} provider settings (${where})`;
      return [{ kind: "provider.changed", target: where, summary, detail: place }];
    }
  }
  return [describeSetting(change)];
}

/**
 * Left out for global, so a draft without a layer means the global one.
 */
const placeOf = ({ layer }: SettingsChange) => (layer === "global" ? {} : { layer });

const differs = (a: unknown, b: unknown) => JSON.stringify(a) !== JSON.stringify(b);

function describeConnectors(change: SettingsChange): AuditDraft[] {
  const { path } = change;
  const detail = placeOf(change);
  const draft = (kind: AuditKind, verb: string, name: string): AuditDraft => {
    return { kind, target: name, summary: `${verb} connector ${name}`, detail };
  };
  // Below a connector the values are parts of its config, which can't tell whether it was added or
  // removed, so mcpServers.files.env is a change of files.
  if (path.length > 2) return [draft("connector.changed", "Changed", String(path[1]))];

  // With files and web before and files and mail after, mail is added, web is removed, and files
  // is left out if its JSON is the same.
  const before = connectorsAt(path, change.before);
  const after = connectorsAt(path, change.after);
  const saved = [...after].flatMap(([name, config]) => {
    if (!before.has(name)) return [draft("connector.added", "Added", name)];
    const changed = differs(before.get(name), config);
    return changed ? [draft("connector.changed", "Changed", name)] : [];
  });
  const removed = [...before.keys()]
    .filter((name) => !after.has(name))
    .map((name) => draft("connector.removed", "Removed", name));
  const drafts = [...saved, ...removed];
  if (drafts.length > 0) return drafts;
  const summary = "Saved connectors (no change)";
  return [{ kind: "connector.changed", target: path.join("."), summary, detail }];
}

/** The connectors that a value says, be it all of them or one. */
function connectorsAt([, name]: SettingsPath, value: unknown): Map<string, unknown> {
  // For one connector undefined means that it isn't there: after a reset the map is empty, and the
  // name from before shows up as removed.
  if (name !== undefined) return new Map(value === undefined ? [] : [[String(name), value]]);
  return new Map(isPlainObject(value) ? Object.entries(value) : []);
}

function describePlugin(change: SettingsChange): AuditDraft {
  const name = String(change.path[1]);
  const detail = placeOf(change);
  if (change.operation === "reset") {
    const summary = `Plugin ${name} follows its default again`;
    return { kind: "plugin.changed", target: name, summary, detail };
  }
  // Setting any falsy value counts as disabling.
  return change.after
    ? {
        kind: "plugin.enabled",
        target: name,
        summary: `Enabled plugin ${name} for everyone`,
        detail,
      }
    : {
        kind: "plugin.disabled",
        target: name,
        summary: `Disabled plugin ${name} for everyone`,
        detail,
      };
}

function describeModel(change: SettingsChange): AuditDraft {
  const [section, , ref, field] = change.path;
  const target = String(ref);
  const detail = { family: section === "models" ? "text" : "image", ...placeOf(change) };
  // A path that ends at the model has the whole override as its value; one with a further field
  // has the bare flag.
  const isHidden = (value: unknown) =>
    field === undefined ? isPlainObject(value) && value.hidden === true : value === true;
  const hidden = isHidden(change.after);
  // Only a real flip of hidden gets its own kind. Resetting an override whose hidden was true goes
  // from true to false and reads as Showed; setting hidden to true again is a plain change.
  if ((field ?? "hidden") === "hidden" && hidden !== isHidden(change.before)) {
    return hidden
      ? { kind: "model.hidden", target, summary: `Hid model ${target}`, detail }
      : { kind: "model.unhidden", target, summary: `Showed model ${target}`, detail };
  }
  return {
    kind: "model.changed",
    target,
    summary: `Changed settings of model ${target}`,
    detail: { ...detail, field: field === undefined ? null : String(field) },
  };
}

function describeSetting(change: SettingsChange): AuditDraft {
  const { path, operation, before, after } = change;
  const where = path.join(".");
  const isReset = operation === "reset";
  // A secret name anywhere on the path keeps the values back, both from the summary and from the
  // detail.
  const values = secretPath(path) ? {} : shownValues(before, after);
  const summary = `${isReset ? "Reset" : "Changed"} ${where}${arrowOf(values)}`;
  const kind = isReset ? "settings.reset" : "settings.changed";
  return {
    kind: isLimit(path) ? "limits.changed" : kind,
    target: where,
    summary,
    detail: { path: where, ...placeOf(change), ...(isReset ? { reset: true } : {}), ...values },
  };
}

type SmallValue = ReturnType<typeof smallValue>;

interface ShownValues {
  readonly from?: SmallValue;
  readonly to?: SmallValue;
  /** The changed members of a group of settings. */
  readonly fields?: string | undefined;
}

function shownValues(before: unknown, after: unknown): ShownValues {
  const values = { from: smallValue(before), to: smallValue(after) };
  if (!isPlainObject(before) || !isPlainObject(after)) return values;
  // At most eight names, without those that may hold secrets. For a group where signup and authKey
  // differ, only signup is listed.
  const fields = [...new Set([...Object.keys(before), ...Object.keys(after)])]
    .filter((key) => differs(before[key], after[key]) && !secretPath([key]))
    .slice(0, 8);
  return { ...values, fields: fields.join(", ") || undefined };
}

function arrowOf({ from, to }: ShownValues): string {
  // A reset has no value after it, so the arrow is left out and the old value stays in the detail
  // alone. A null is a value and is shown.
  if (to === undefined) return "";
  return from === undefined ? `: ${to}` : `: ${from} → ${to}`;
}

const OTHER_LIMITS = ["parallelRequests", "modelsAtOnce", "autoCompactAt"];

/** Whether a setting is a limit, judged by its own name alone. */
function isLimit(path: SettingsPath): boolean {
  const name = String(path.at(-1));
  // retentionDays and maxTokens match; maximum does not, as max needs a capital after it.
  return /^max[A-Z]|(?:Days|Limits?)$/.test(name) || OTHER_LIMITS.includes(name);
}
