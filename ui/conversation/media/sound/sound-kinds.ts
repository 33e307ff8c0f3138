import type { AudioKind, GeneratedImageMeta } from "@velmora/protocol/images";
import { AudioWaveform, type LucideIcon, Music, Speech } from "lucide-react";

export const soundKindLabels: Readonly<Record<AudioKind, string>> = {
  speech: "Speech",
  music: "Music",
  sound: "Sound effect",
};

export const soundKindIcons: Readonly<Record<AudioKind, LucideIcon>> = {
  speech: Speech,
  music: Music,
  sound: AudioWaveform,
};

/** Older records don't say what they hold: it was always speech. */
export const kindOfSound = ({ audioKind = "speech" }: Pick<GeneratedImageMeta, "audioKind">) =>
  audioKind;

export const soundKindText = (kind: AudioKind, voice?: string) =>
  kind === "speech" && voice ? `Speech · ${voice}` : soundKindLabels[kind];

/** Several voices are written with who speaks in which. */
export const hasSeveralVoices = (voice: string) => voice.includes(":");
