/*
 * Lists the apps that the agent asks for and lets the person set how far it may go in each. The
 * request's input is turned into a list of apps on each render, while state holds just the levels
 * that the person has changed; allowing merges the two into grants. Those go to the desktop bridge
 * and into the answer's details by way of the shared computer hook, and the frame, refusal and
 * keys come from ComputerAskCard. Where allowing isn't possible here, the asked levels are shown
 * as plain text.
 */
import type { AppTier } from "@velmora/protocol/computer";
import { useState } from "react";
import { useComputerStatus } from "../../client/computer-use.ts";
import { desktopBridge } from "../../client/platform.ts";
import { Select } from "../../kit/select.tsx";
import { asList, asRecord, asString } from "../steps/tool-call-input.ts";
import type { AskProps } from "./ask-props.ts";
import { ComputerAskCard } from "./computer-ask-card.tsx";
import { useComputerAsk } from "./use-computer-ask.ts";

/**
 * From least to most. The choices offered for an app are cut from the front of this list, so a new
 * level must go in at its rank.
 */
const appTiers: readonly AppTier[] = ["view", "click", "full"];
const appTierLabels: Readonly<Record<AppTier, string>> = {
  view: "See only",
  click: "See and click",
  full: "Full use",
};
/**
 * Anything that isn't a known level, a missing one included, falls to the lowest, “view”.
 */
const asTier = (value: unknown) => appTiers.find((tier) => tier === value) ?? "view";

interface AskedApp {
  readonly id: string;
  readonly name: string;
  readonly tier: AppTier;
  /** What may be chosen. */
  readonly tiers: readonly AppTier[];
}

/**
 * Reads input of unknown shape step by step, so odd entries become apps with fallback values. The
 * question about full control uses it too, for the names.
 */
export const askedApps = (input: unknown): AskedApp[] =>
  asList(asRecord(input).apps).map((entry) => {
    const { app, tier, maxTier } = asRecord(entry);
    const { id, name } = asRecord(app);
    // A `maxTier` of “click” is at index 1, so the slice ends at 2 and leaves “view” and “click”.
    // Without a `maxTier` just “view” is left, and the menu is disabled for having fewer than two
    // options.
    const tiers = appTiers.slice(0, appTiers.indexOf(asTier(maxTier)) + 1);
    return { id: asString(id), name: asString(name), tier: asTier(tier), tiers };
  });

/** Asks which apps the agent may see and use. */
export function ComputerAccessCard({ sessionId, ...props }: AskProps & { sessionId: string }) {
  const ask = useComputerAsk(props);
  const status = useComputerStatus();
  const apps = askedApps(props.request.input);
  // Keyed by app id, and empty until the person changes something.
  const [chosen, setChosen] = useState<Readonly<Record<string, AppTier>>>({});
  // The level asked for stands until another is chosen.
  const tierOf = ({ id, tier }: AskedApp) => chosen[id] ?? tier;
  const [first] = apps;

  const allow = (always: boolean) => {
    // Covers all the apps in the request, changed or not. Names and the permitted range are left
    // out, as a grant is just an id and a level.
    const grants = apps.map((app) => ({ id: app.id, tier: tierOf(app) }));
    void ask.allow(
      async (backend) => desktopBridge?.computer.grant({ backend, sessionId, grants, always }),
      { grants, always },
    );
  };
  // Both the setting and the reported ability must hold. Until a status has arrived this is falsy,
  // and the note about screenshots is shown.
  const worksInBackground = status?.settings.mode === "background" && status.background;
  const hereNote = worksInBackground
    ? "Velmora works in these apps in the background, one at a time, without your mouse and keyboard, and sees only their windows."
    : "Velmora sees only these apps in its screenshots. Taking over your mouse and keyboard asks again, unless Settings › System says otherwise.";

  return (
    <ComputerAskCard
      {...props}
      ask={ask}
      title={
        apps.length === 1 && first
          ? `Let Velmora use ${first.name}?`
          : `Let Velmora use ${apps.length} apps?`
      }
      refuseLabel="Don’t allow"
      allowLabel="Allow for this session"
      onAllow={allow}
      note={ask.elsewhereNote ?? hereNote}
    >
      <ul aria-label="Apps" className="divide-y divide-border rounded-md border">
        {apps.map((app) => (
          <li key={app.id} className="flex min-h-9 items-center gap-2 px-3">
            <span className="min-w-0 flex-1 truncate">{app.name}</span>
            {ask.canAllow ? (
              <Select
                aria-label={`What Velmora may do in ${app.name}`}
                disabled={ask.isBusy || app.tiers.length < 2}
                value={tierOf(app)}
                options={app.tiers.map((tier) => ({ value: tier, label: appTierLabels[tier] }))}
                onValueChange={(tier) => setChosen((all) => ({ ...all, [app.id]: asTier(tier) }))}
              />
            ) : (
              <span className="text-muted">{appTierLabels[app.tier]}</span>
            )}
          </li>
        ))}
      </ul>
    </ComputerAskCard>
  );
}
