/*
 * Lists the ways to add a provider, in three groups: types filled in by hand, types reached by
 * signing in or with a share code, and presets. Choosing from the first or last group builds a
 * ready form and passes it to `onPick`; the middle group only reports its name to `onStep`, as
 * those have screens of their own. Sign-in plans already set up are left out.
 */
import { PROVIDER_LABELS, type ProviderType } from "@velmora/protocol/models";
import { PROVIDER_PRESETS } from "@velmora/protocol/provider-presets";
import { Cloud, Server } from "lucide-react";
import { useChatGptStatus } from "../../../client/plan-queries.ts";
import { useSettings } from "../../../client/settings-queries.ts";
import { HOSTED_PROVIDER_TYPES } from "./hosted-provider-types.ts";
import { PickerChoice } from "./picker-choice.tsx";
import { newProviderForm, type ProviderForm, presetForm } from "./provider-form.ts";

/**
 * The order here is the order on screen. `satisfies` checks the keys against `ProviderType` but
 * keeps the exact set, which `keysOf` and the lookups below rely on.
 */
const plainTypes = {
  ollama: "Local models served by Ollama.",
  llamacpp: "A llama.cpp server (llama-server).",
  "openai-compatible": "LM Studio, vLLM, OpenRouter or any OpenAI-compatible API.",
  anthropic: "Claude models through the Anthropic API.",
  openai: "GPT models through the OpenAI API.",
  mistral: "Mistral’s models through its API, priced per token.",
  "mistral-vibe": "The models in your Le Chat Pro or Team plan, with your Vibe key.",
} satisfies Partial<Record<ProviderType, string>>;

/** Those that are signed in to, or lent, rather than filled in. */
const steps = {
  chatgpt: "The models in your ChatGPT plan, signed in with your account.",
  copilot: "The models in your GitHub Copilot plan, signed in with GitHub.",
  "claude-code": "The models in your Claude plan, signed in with Claude. Runs Claude Code.",
  shared: "Models someone shared with you from their Velmora, with a share code.",
} satisfies Partial<Record<ProviderType, string>>;

/**
 * The dialog looks its screens up by this type, so a new entry above needs a matching screen there
 * or the lookup no longer type-checks.
 */
export type ProviderStep = keyof typeof steps;

/**
 * `Object.keys` is typed as plain strings. The cast holds as long as the record has no keys beyond
 * its type, as with the two literals above.
 */
const keysOf = <Key extends string>(record: Record<Key, string>) => Object.keys(record) as Key[];

interface ProviderPickerProps {
  /**
   * Ids in use, needed here because a form gets its id the moment it is picked.
   */
  taken: ReadonlySet<string>;
  onPick: (form: ProviderForm) => void;
  onStep: (step: ProviderStep) => void;
}

export function ProviderPicker({ taken, onPick, onStep }: ProviderPickerProps) {
  const { settings } = useSettings();
  const { data: chatGpt } = useChatGptStatus();
  // Empty until the settings load, so Copilot and Claude Code can be offered for a moment although
  // they are set up. ChatGPT also waits for its own status to say it is available.
  const configured = new Set(settings?.providers.map(({ type }) => type));
  // Somebody can have many shares, but a plan has one sign-in.
  const isOffered = (step: ProviderStep) =>
    step === "shared" ||
    (!configured.has(step) && (step !== "chatgpt" || chatGpt?.available === true));

  return (
    <div className="flex flex-col">
      {keysOf(plainTypes).map((type) => (
        <PickerChoice
          key={type}
          icon={HOSTED_PROVIDER_TYPES.includes(type) ? Cloud : Server}
          label={PROVIDER_LABELS[type]}
          description={plainTypes[type]}
          onClick={() => onPick(newProviderForm(type, taken))}
        />
      ))}
      {keysOf(steps)
        .filter(isOffered)
        .map((step) => (
          <PickerChoice
            key={step}
            icon={Cloud}
            label={PROVIDER_LABELS[step]}
            description={steps[step]}
            onClick={() => onStep(step)}
          />
        ))}
      {PROVIDER_PRESETS.map((preset) => (
        <PickerChoice
          key={preset.id}
          icon={Cloud}
          label={preset.name}
          description={preset.description}
          onClick={() => onPick(presetForm(preset, taken))}
        />
      ))}
    </div>
  );
}
