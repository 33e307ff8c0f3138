/*
 * Recognises audio checkpoints by their file names and lists those that the server has the nodes
 * to run. `FAMILIES` holds what is fixed for a family, while the node info tells which samplers,
 * schedulers and encoder files the server offers. Discovery goes from file to family, checks the
 * nodes, and then builds the capabilities. The defaults listed there come from the same function
 * that the audio graph falls back on, so what is shown is also what runs.
 */
import type { AudioCapabilities, ImageCapabilities, ImageTuning } from "@velmora/protocol/images";
import type { ImageInstance, ListedMediaModel } from "../media-adapter.ts";
import { listedModel } from "../requests/service-answers.ts";
import { soundModel } from "../sound/sound-model.ts";
import { checkpoints, samplingChoices } from "./discover-models.ts";
import { choices, type NodeInfo } from "./node-info.ts";

export type AudioFamily = "stable-audio" | "ace-step";

interface AudioTraits {
  readonly description: string;
  /**
   * Node classes that must all be on the server, or the family isn't listed. A node newly used in
   * the family's graph belongs here too.
   */
  readonly needs: readonly string[];
  readonly audio: AudioCapabilities;
  readonly extra: Partial<ImageCapabilities>;
}

const FAMILIES: Readonly<Record<AudioFamily, AudioTraits>> = {
  "stable-audio": {
    description: "Music and sound effects, without vocals",
    needs: [
      "EmptyLatentAudio",
      "ConditioningStableAudio",
      "VAEDecodeAudio",
      "PreviewAudio",
      "CLIPTextEncode",
      "CLIPLoader",
    ],
    audio: {
      kinds: ["music", "sound"],
      durations: { kind: "range", min: 1, max: 47, step: 1 },
      defaultSeconds: 30,
      lyrics: false,
      vocals: "none",
    },
    extra: { negativePrompt: true },
  },
  "ace-step": {
    description: "Songs with lyrics, and instrumentals",
    needs: [
      "TextEncodeAceStepAudio",
      "EmptyAceStepLatentAudio",
      "VAEDecodeAudio",
      "PreviewAudio",
      "ConditioningZeroOut",
      "ModelSamplingSD3",
    ],
    audio: {
      kinds: ["music"],
      durations: { kind: "range", min: 5, max: 240, step: 1 },
      defaultSeconds: 60,
      lyrics: true,
      vocals: "optional",
      languages: ["en", "zh", "ja", "ko", "es", "fr", "de", "ru", "pt", "it"],
    },
    extra: { promptStyle: "tags" },
  },
};

/** Undefined for files that make no sound, and for versions that need another recipe. */
export function audioFamily(file: string): AudioFamily | undefined {
  if (/stable[-_ ]?audio/i.test(file)) return "stable-audio";
  // "ace_step_v1_3.5b" passes, as a 3 stands between the 1 and the 5, but "ace_step_1.5" and
  // "ace-step-15" are turned away.
  return /ace[-_ ]?step/i.test(file) && !/1[._-]?5/.test(file) ? "ace-step" : undefined;
}

/** The text encoder of Stable Audio. */
export function t5Base(info: NodeInfo): string | undefined {
  const entry = info.get("CLIPLoader");
  // Without this type the loader couldn't read the file for this family, even if a fitting one is
  // there.
  if (!choices(entry, "type").includes("stable_audio")) return undefined;
  return choices(entry, "clip_name").find((file) => /t5[-_ ]?base/i.test(file));
}

export function audioDefaults(family: AudioFamily, info: NodeInfo): Required<ImageTuning> {
  const usual = { steps: 50, guidance: 5 };
  if (family === "ace-step") return { ...usual, sampler: "euler", scheduler: "simple" };
  const { samplers, schedulers } = samplingChoices(info);
  // When the server's list of samplers is unknown, the first name is taken on trust. When the list
  // is known and has neither, `sampler` stays undefined and "euler" is used below.
  const sampler = ["dpmpp_3m_sde_gpu", "dpmpp_3m_sde"].find(
    (name) => samplers?.includes(name) ?? true,
  );
  const hasExponential = schedulers?.includes("exponential") ?? true;
  return {
    ...usual,
    sampler: sampler ?? "euler",
    scheduler: hasExponential ? "exponential" : "simple",
  };
}

export function discoverAudioModels(instance: ImageInstance, info: NodeInfo): ListedMediaModel[] {
  return checkpoints(info).flatMap((file) => {
    const family = audioFamily(file);
    if (!family || !FAMILIES[family].needs.every((node) => info.has(node))) return [];
    // The encoder is a file of its own, so having the nodes isn't enough.
    if (family === "stable-audio" && !t5Base(info)) return [];
    const { description } = FAMILIES[family];
    return listedModel(instance, file, capabilities(family, info), "detected", {
      displayName: displayName(family, file),
      description,
    });
  });
}

function capabilities(family: AudioFamily, info: NodeInfo): ImageCapabilities {
  const { audio, extra } = FAMILIES[family];
  // The sampling choices are spread last, so they would replace a key of the same name above.
  return soundModel(audio, {
    ...extra,
    family,
    seed: true,
    tunable: true,
    defaults: audioDefaults(family, info),
    ...samplingChoices(info),
  });
}

function displayName(family: AudioFamily, file: string): string {
  if (family === "stable-audio") return "Stable Audio Open";
  // Folders go first, then the extension: "audio/ace_step_v1_3.5b-fp16.safetensors" becomes
  // "ace_step_v1_3.5b-fp16", and then "ACE-Step 1.0-fp16". The ending stays so that variants can
  // be told apart.
  const name = file.replace(/^.*[/\\]/s, "").replace(/\.(?:safetensors|ckpt|pt|pth|bin)$/i, "");
  return (
    name.replace(/ace[-_ ]?step[-_ ]?v?1[-_ ]?(?:3\.5b)?/i, "ACE-Step 1.0").trim() || "ACE-Step 1.0"
  );
}
