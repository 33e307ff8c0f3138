/*
 * Ties one dictation engine to a React component. The hook builds the engine once, connects it in
 * an effect whose cleanup is whatever `connect` returns, and renders again when the engine's store
 * changes. Transports, permission, capture and model calls come from `deps`, one object that all
 * boxes share.
 */
import { useEffect, useLayoutEffect, useRef, useState, useSyncExternalStore } from "react";
import { dictationEngineFlag, macSpeechAvailable } from "../../client/mac-speech.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { allowMicrophone } from "./allow-microphone.ts";
import { type DictationDeps, DictationEngine, type DictationOptions } from "./dictation-engine.ts";
import { backendDictationTransport, macSpeechTransport } from "./dictation-transport.ts";
import { storedMicrophoneId } from "./microphone.ts";

const deps: DictationDeps = {
  backend: backendDictationTransport,
  mac: macSpeechTransport,
  prefersMac: async () => !dictationEngineFlag() && (await macSpeechAvailable()),
  allowMicrophone,
  capture: async (listeners) => {
    // Nobody who only types needs it.
    const { captureMicrophone } = await import("./microphone-capture.ts");
    return captureMicrophone(storedMicrophoneId(), listeners);
  },
  model: {
    prepare: () => rpcClient.call("dictation.prepare", {}),
    status: () => rpcClient.call("dictation.status", {}),
    onChange: (listener) => rpcClient.on("dictation.changed", listener),
  },
};

/** The dictation of one message box, with what it is doing. */
export function useDictationEngine(options: DictationOptions) {
  const latest = useRef(options);
  useLayoutEffect(() => {
    latest.current = options;
  });
  // The engine outlives the render that made it, so it gets a getter instead of the options.
  // Through the ref it reads the language and callbacks of the last committed render, not those of
  // the first.
  const [engine] = useState(() => new DictationEngine(() => latest.current, deps));
  useEffect(() => engine.connect(), [engine]);
  const state = useSyncExternalStore(engine.store.subscribe, engine.store.getState);
  return { engine, ...state };
}
