/*
 * Passes dictation requests to MacSpeech with the window they came from, turning base64 audio into
 * bytes on the way.
 */
import { z } from "zod";
import type { PageChannels } from "../../runtime/window/page-channels.ts";
import type { MacSpeech } from "../../speech/mac-speech.ts";

/**
 * Takes "auto" or a bare code of two or three small letters: "de" passes, "de-DE" doesn't.
 */
const Language = z.string().regex(/^(?:auto|[a-z]{2,3})$/);
const Audio = z.object({ id: z.number(), dataBase64: z.base64() });

/** Dictation by the Mac itself. */
export function speechChannels(channels: PageChannels, speech: MacSpeech): void {
  channels.answer("speech:available", z.undefined(), () => speech.available());
  channels.answer("speech:start", Language, (language, window) => speech.start(window, language));
  channels.listen("speech:audio", Audio, ({ id, dataBase64 }, window) => {
    speech.audio(window, id, Buffer.from(dataBase64, "base64"));
  });
  // Any value is let in, and one that isn't a number gives an empty text instead of an error.
  channels.answer("speech:stop", z.unknown(), (id, window) =>
    typeof id === "number" ? speech.stop(window, id) : "",
  );
  channels.listen("speech:cancel", z.number(), (id, window) => speech.cancel(window, id));
  // Its answer is then there when a window asks.
  void speech.available();
}
