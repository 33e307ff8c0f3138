import { createSignal } from "../client/signal.ts";

/** Things that wait until a pane takes them: commands to run, folders for a shell, pages to show. */
export interface WorkQueue<Item> {
  readonly push: (item: Item) => void;
  /** All that wait, which empties the queue. */
  readonly take: () => Item[];
  readonly peek: () => readonly Item[];
  readonly subscribe: (listener: () => void) => () => void;
}

export function createWorkQueue<Item>(): WorkQueue<Item> {
  let waiting: Item[] = [];
  const added = createSignal();
  return {
    push: (item) => {
      waiting = [...waiting, item];
      added.emit();
    },
    take: () => {
      const taken = waiting;
      waiting = [];
      return taken;
    },
    peek: () => waiting,
    subscribe: added.on,
  };
}
