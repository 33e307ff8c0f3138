import { PROVIDER_LABELS, type ProviderType } from "@velmora/protocol/models";
import { PROVIDER_PRESETS } from "@velmora/protocol/provider-presets";
import { Cloud, Server } from "lucide-react";
import { HOSTED_PROVIDER_TYPES } from "./hosted-provider-types.ts";
import { PickerChoice } from "./picker-choice.tsx";
import { newProviderForm, type ProviderForm, presetForm } from "./provider-form.ts";

const descriptions = {
  ollama: "Local models served by Ollama.",
  llamacpp: "A llama.cpp server (llama-server).",
  "openai-compatible": "LM Studio, vLLM, OpenRouter or any OpenAI-compatible API.",
  anthropic: "Claude models through the Anthropic API.",
  openai: "GPT models through the OpenAI API.",
  mistral: "Mistral’s models through its API, priced per token.",
  "mistral-vibe": "The models in your Le Chat Pro or Team plan, with your Vibe key.",
} satisfies Partial<Record<ProviderType, string>>;

const types = Object.keys(descriptions) as (keyof typeof descriptions)[];

interface ProviderPickerProps {
  taken: ReadonlySet<string>;
  onPick: (form: ProviderForm) => void;
}

export function ProviderPicker({ taken, onPick }: ProviderPickerProps) {
  return (
    <div className="flex flex-col">
      {types.map((type) => (
        <PickerChoice
          key={type}
          icon={HOSTED_PROVIDER_TYPES.includes(type) ? Cloud : Server}
          label={PROVIDER_LABELS[type]}
          description={descriptions[type]}
          onClick={() => onPick(newProviderForm(type, taken))}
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
