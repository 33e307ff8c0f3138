import { rec, strings } from "../../loose-values.ts";

export interface ModelKinds {
  /** What the model reads, such as "text", "image" and "file"; empty when its server doesn't tell. */
  readonly inputs: readonly string[];
  readonly chats: boolean;
}

/** A conversation needs an answer in words. */
const NO_CHAT: ReadonlySet<string> = new Set(["decisions", "audio"]);

/** What an entry of a server's list tells about the model's inputs and outputs. */
export function modelKinds(entry: unknown): ModelKinds {
  const { input_modalities, output_modalities } = rec(rec(entry).architecture);
  const outputs = strings(output_modalities);
  return {
    inputs: strings(input_modalities),
    chats: outputs.length === 0 || outputs.some((kind) => !NO_CHAT.has(kind)),
  };
}
