/** As much of the package as is used here; it comes without types. */
declare module "x11" {
  import type { EventEmitter } from "node:events";

  type Done<Answer> = (error: Error | null, answer: Answer) => void;

  /** Every request is a method of its own, which ends in a callback when it has an answer. */
  export interface XClient extends EventEmitter {
    readonly AllocID: () => number;
    require<Extension>(name: string, done: Done<Extension>): void;
    terminate(): void;
  }

  export interface XDisplay {
    readonly client: XClient;
    readonly screen: readonly {
      readonly root: number;
      readonly root_depth: number;
      readonly root_visual: number;
    }[];
    readonly min_keycode: number;
    readonly max_keycode: number;
  }

  const x11: { createClient(done: Done<XDisplay>): XClient };
  export default x11;
}
