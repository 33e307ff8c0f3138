import type { Area } from "../area.ts";

export interface ChatServices {
  readonly chat: Chat;
}

export interface Chat {
  /** Stops every turn. */
  dispose(): Promise<void>;
}

export const chat: Area = { build: () => ({ chat: { dispose: async () => {} } }) };
