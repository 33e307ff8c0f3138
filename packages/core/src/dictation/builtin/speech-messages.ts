/** What the thread that runs the speech model is told, and what it tells. */
export interface SpeechWorkerData {
  /** The path of the runtime's native module. */
  readonly nativeModule: string;
  /** The folder of the model's files. */
  readonly model: string;
  readonly threads: number;
}

/** Each dictation is a stream with an id of its own. */
export type SpeechRequest =
  | { readonly type: "open"; readonly id: number; readonly language?: string }
  | { readonly type: "audio"; readonly id: number; readonly samples: Float32Array<ArrayBuffer> }
  | { readonly type: "finish" | "close"; readonly id: number };

export type SpeechAnswer =
  | { readonly type: "ready" }
  | { readonly type: "failed"; readonly message: string }
  | { readonly type: "text" | "final"; readonly id: number; readonly text?: string }
  | { readonly type: "error"; readonly id: number; readonly message: string };
