/*
 * Reads one reply at a time with the browser's speech synthesizer and keeps the id of that reply
 * in a store. `speakReply` turns the markdown into plain text, picks a voice by the guessed
 * language and queues the text in pieces. Synthesizer and store are shared by the whole window, so
 * starting one reply ends another, and components learn of it through the hooks.
 */
import { useSyncExternalStore } from "react";
import { createStore } from "zustand/vanilla";
import { guessLanguage } from "./guess-language.ts";
import { pickVoice } from "./pick-voice.ts";
import { speechText, splitIntoUtterances } from "./speech-text.ts";

/**
 * Null outside a browser or where speech is missing; reading then does nothing.
 */
const synthesizer = typeof window === "undefined" ? null : (window.speechSynthesis ?? null);

/** The id of the reply that this window reads aloud. */
const reading = createStore<{ replyId: string | null }>(() => ({ replyId: null }));

export const useSpeakingReplyId = () =>
  useSyncExternalStore(reading.subscribe, () => reading.getState().replyId);

export const isSpeaking = (replyId: string) => reading.getState().replyId === replyId;

export function useHasLocalVoices(): boolean {
  return useSyncExternalStore(
    (onChange) => {
      // Browsers may load their voices late, so an empty list at first isn't final.
      synthesizer?.addEventListener("voiceschanged", onChange);
      return () => synthesizer?.removeEventListener("voiceschanged", onChange);
    },
    () => synthesizer?.getVoices().some(({ localService }) => localService) ?? false,
  );
}

export function stopReading(): void {
  synthesizer?.cancel();
  reading.setState({ replyId: null });
}

/** Reads a reply, and stops whatever is being read. */
export function speakReply(replyId: string, markdown: string): void {
  if (!synthesizer) return;
  // Comes before the checks below, so the old reading ends even if the new reply has nothing to
  // say.
  stopReading();
  const text = speechText(markdown);
  const ownLanguage = navigator.language || "en-US";
  const voices = synthesizer.getVoices();
  const voice =
    pickVoice(voices, guessLanguage(text, ownLanguage)) ?? pickVoice(voices, ownLanguage);
  const utterances = splitIntoUtterances(text).map((part) => new SpeechSynthesisUtterance(part));
  if (!voice || !utterances.length) return;

  reading.setState({ replyId });
  const ended = () => {
    // Another reply may be read by now.
    if (isSpeaking(replyId)) reading.setState({ replyId: null });
  };
  for (const utterance of utterances) {
    utterance.voice = voice;
    utterance.lang = voice.lang;
    utterance.addEventListener("error", ended);
    // The end of an earlier piece only leads on to the next, but an error in any piece clears the
    // id.
    if (utterance === utterances.at(-1)) utterance.addEventListener("end", ended);
    synthesizer.speak(utterance);
  }
}
