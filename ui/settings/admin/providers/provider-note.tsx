/*
 * Explains where to get the key for certain hosted services, and shows nothing for the others. The
 * type is looked at first and the preset after it. Notes for types carry a button that opens the
 * key page, while those for presets link to it within the sentence through `KeyPage`.
 */
import { SERVICES } from "@velmora/protocol/build";
import { MISTRAL_KEYS_URL, MISTRAL_VIBE_URL } from "@velmora/protocol/models";
import { PROVIDER_PRESETS } from "@velmora/protocol/provider-presets";
import { ExternalLink } from "lucide-react";
import type { ReactNode } from "react";
import { openExternal } from "../../../client/open-external.ts";
import { Button } from "../../../kit/button.tsx";
import { TextButton } from "../../../kit/text-button.tsx";
import type { ProviderForm } from "./provider-form.ts";

/** Where the key of a hosted service comes from, and what using it means. */
export function ProviderNote({ form: { type, preset } }: { form: ProviderForm }) {
  if (type === "mistral-vibe")
    return (
      <Note action="Open Vibe keys in Le Chat" url={MISTRAL_VIBE_URL}>
        Uses the Vibe allowance of your Le Chat Pro or Team plan instead of paying per token. In Le
        Chat, open Code › Vibe CLI, create a key and paste it below. Past the allowance, requests
        wait for the next billing period unless pay-as-you-go is on in Mistral’s console. On a
        server, everyone who can use this provider spends your plan.
      </Note>
    );
  // The EU address comes from the build's service list, so this text follows a change there.
  if (type === "mistral")
    return (
      <Note action="Open Mistral’s console" url={MISTRAL_KEYS_URL}>
        Needs a key from Mistral’s console. Requests are priced per token; Mistral’s free plan gives
        a key with low limits, and Mistral may train on what is sent with it. For EU-only
        processing, change the base URL to {SERVICES.mistral.euApi}.
      </Note>
    );
  // Presets share the type "openai-compatible", so the type alone couldn't tell this service from
  // the next.
  if (preset === "opencode-zen")
    return (
      <Note>
        Needs an OpenCode Console key from <KeyPage preset={preset} />, where billing may be
        required. Its free models may only work inside OpenCode itself.
      </Note>
    );
  if (preset === "openrouter")
    return (
      <Note>
        Connect your OpenRouter account and it creates a key for Velmora, or paste a key from{" "}
        <KeyPage preset={preset} /> below. Models marked free cost nothing but are limited to 50
        requests a day (1,000 once you’ve bought at least 10 credits).
      </Note>
    );
  // Covers self-hosted servers as well as types and presets without a note of their own.
  return null;
}

/**
 * The button depends on `url` alone; `action` is just its caption and does nothing without one.
 */
function Note({ action, url, children }: { action?: string; url?: string; children: ReactNode }) {
  return (
    <div className="flex flex-col items-start gap-2 text-sm text-secondary">
      <p>{children}</p>
      {url && (
        <Button size="sm" trailingIcon={ExternalLink} onClick={() => openExternal(url)}>
          {action}
        </Button>
      )}
    </div>
  );
}

/**
 * Takes the address from the preset list, so a note doesn't repeat it and the two can't drift
 * apart.
 */
function KeyPage({ preset }: { preset: ProviderForm["preset"] }) {
  const url = PROVIDER_PRESETS.find(({ id }) => id === preset)?.keyUrl ?? "";
  // Shows the address without its scheme and closing slash to read well in a sentence; the click
  // opens it in full.
  return (
    <TextButton onClick={() => openExternal(url)}>
      {url.replace(/^https:\/\//, "").replace(/\/$/, "")}
    </TextButton>
  );
}
