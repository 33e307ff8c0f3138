/*
 * Builds the name under which a sound is saved, with its ending taken from the MIME type.
 */
import { mediaFileName } from "../media-file-name.ts";

const extensions: Readonly<Record<string, string>> = {
  "audio/mpeg": "mp3",
  "audio/wav": "wav",
  "audio/ogg": "ogg",
  "audio/flac": "flac",
  "audio/mp4": "m4a",
  "audio/aac": "aac",
  "audio/webm": "webm",
};

/**
 * A type that isn't in the table gets mp3.
 */
export const soundFileName = (sound: { mime: string; prompt: string; blob: string }) =>
  mediaFileName(sound, "sound", extensions[sound.mime] ?? "mp3");
