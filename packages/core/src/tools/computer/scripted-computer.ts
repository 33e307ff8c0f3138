/*
 * Plays the desktop and the person in memory, so that tools can be tested without either. Tools
 * reach it through `deps`: `call` looks a method up, first among the test's replacements and then
 * among the built-in answers, while `approve` records a card and answers it. Grants and control
 * change as methods are called, and later answers reflect that. Some methods depend on earlier
 * ones: access.grant on what access.prepare offered, and control.allow on a refused
 * control.request.
 */
import type { AppGrant, AppTier, ComputerMode, PreparedApp } from "@velmora/protocol/computer";
import type { PermissionAnswer, PermissionRequest } from "@velmora/protocol/interactions";
import { windowOfApp } from "@velmora/protocol/tool-texts";
import { strings } from "../../loose-values.ts";
import type { ComputerToolDeps } from "./computer.ts";

interface ScriptedApp {
  /** The most that it can be allowed to do; null for parts of the system. */
  readonly tier: AppTier | null;
  readonly denied?: boolean;
}

export interface ComputerFacts {
  readonly apps: Readonly<Record<string, ScriptedApp>>;
  readonly mode?: ComputerMode;
  readonly background?: boolean;
  /** Answers the cards that the person sees. */
  readonly answer?: (card: PermissionRequest) => PermissionAnswer;
  /** Takes the place of what the computer answers to a method. */
  readonly methods?: Readonly<
    Record<string, (params: Readonly<Record<string, unknown>>) => unknown>
  >;
}

/** For tests: a person's desktop, which refuses what a real one refuses, and the person. */
export class ScriptedComputer {
  readonly cards: PermissionRequest[] = [];
  /** The methods that were called, in their order. */
  readonly calls: string[] = [];
  /**
   * Keyed by app name, which serves as the id too. Tests also write to it directly to begin with a
   * grant.
   */
  readonly granted = new Map<string, AppTier>();
  hasControl = false;
  readonly #facts: ComputerFacts;
  /**
   * The apps of the latest access.prepare; each new one replaces the list.
   */
  #offered: readonly string[] = [];
  #controlAsked = false;
  #mayTakeControl = false;

  constructor(facts: ComputerFacts) {
    this.#facts = facts;
    this.#mayTakeControl = facts.mode === "full";
  }

  /**
   * These closures read #facts and #methods only when called. That matters because this field is
   * set up before #methods and before the constructor's body runs.
   */
  readonly deps: ComputerToolDeps = {
    call: async (_sessionId, method, params) => {
      this.calls.push(method);
      const answer = this.#facts.methods?.[method] ?? this.#methods[method];
      if (!answer) throw new Error(`Unknown computer use request ${method}`);
      // The round trip through JSON makes answers arrive as they would over a wire, sharing no
      // objects with this class. The null is needed because a method that returns nothing would
      // give JSON.parse no valid text.
      return JSON.parse(JSON.stringify(answer(params) ?? null));
    },
    approve: async (_sessionId, card) => {
      this.cards.push(card);
      // A test that gives no `answer` has a person who says no, without a message.
      return this.#facts.answer?.(card) ?? { behavior: "deny" };
    },
    blobs: { put: async (bytes, mime) => ({ sha256: String(bytes), size: bytes.length, mime }) },
    size: async () => ({ maxWidth: 1280, maxHeight: 1280 }),
  };

  readonly #methods: NonNullable<ComputerFacts["methods"]> = {
    "access.prepare": ({ names }) => {
      const find = (wanted: string) =>
        Object.keys(this.#facts.apps).find((name) => name.toLowerCase() === wanted.toLowerCase());
      // Names are matched without regard to case and come out as the facts spell them, so "notes"
      // becomes "Notes"; unknown ones drop out here and are listed below.
      const known = strings(names).flatMap((name) => find(name) ?? []);
      this.#offered = known;
      return {
        apps: known.map((name) => this.#prepared(name)),
        unknown: strings(names).filter((name) => !find(name)),
      };
    },
    "access.allow": ({ ids }) => {
      // Grants the highest tier that the app can have, so Terminal gets click.
      for (const id of strings(ids)) this.granted.set(id, this.#facts.apps[id]?.tier ?? "view");
      return { allowed: ids };
    },
    "access.grant": ({ grants }) => {
      // An answer from another device carries its own tier for each app. Ids that were not offered
      // are passed over silently.
      for (const { id, tier } of grants as { id: string; tier: AppTier }[]) {
        if (this.#offered.includes(id)) this.granted.set(id, tier);
      }
    },
    "access.state": () => {
      const isFull = this.#facts.mode === "full";
      const denied = Object.keys(this.#facts.apps).filter((name) => this.#facts.apps[name]?.denied);
      return {
        apps: isFull ? [] : this.#grants(),
        platform: "linux",
        mode: this.#facts.mode ?? "background",
        background: this.#facts.background ?? true,
        denied,
        control: this.hasControl,
        displays: [],
      };
    },
    "control.request": () => {
      // A refusal is remembered, since control.allow is accepted only after one. Permission alone
      // doesn't hand over control: the tool has to request it again.
      if (!this.#mayTakeControl) this.#controlAsked = true;
      this.hasControl = this.#mayTakeControl;
      return this.#mayTakeControl ? { granted: true } : { granted: false, reason: "ask" };
    },
    "control.allow": () => {
      if (!this.#controlAsked) throw new Error("Nobody asked for that.");
      this.allowControl();
    },
    "control.release": () => {
      this.hasControl = false;
    },
    "apps.open": () => undefined,
    // The image's content is the app's name, so a test can tell from the stored blob which window
    // was shown. `x` and `y` are extra fields that the Screenshot schema strips.
    screenshot: ({ app }) => ({
      ...image(`${app}`),
      display: windowOfApp(`${app}`),
      elements: [{ n: 1, role: "button", name: "Send", value: "", x: 1, y: 2, disabled: true }],
    }),
  };

  /** The person allows it in the desktop app itself. */
  allowControl(): void {
    // Stays in force after control.release, so a later request succeeds without a card.
    this.#mayTakeControl = true;
  }

  #grants(): AppGrant[] {
    return [...this.granted].map(([name, tier]) => ({ app: { id: name, name }, tier }));
  }

  #prepared(name: string): PreparedApp {
    const { tier = null, denied = false } = this.#facts.apps[name] ?? {};
    // Full mode counts an app as granted in full without an entry in `granted`, unless it is
    // denied or has no tier.
    const isFree = this.#facts.mode === "full" && tier !== null && !denied;
    const granted = isFree ? "full" : (this.granted.get(name) ?? null);
    return { app: { id: name, name }, category: "other", tier, maxTier: tier, denied, granted };
  }
}

/**
 * The size is fixed at 800 by 600 whatever the content, and the data is plain text in base64, not
 * a real picture.
 */
export const image = (content: string) => ({
  data: Buffer.from(content).toString("base64"),
  mime: "image/png",
  width: 800,
  height: 600,
});
