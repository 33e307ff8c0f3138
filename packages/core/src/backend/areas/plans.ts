import type { Area } from "../area.ts";

export interface PlanServices {
  readonly chatGpt: PlanSignIn;
  readonly copilot: PlanSignIn;
  readonly claudeCode: ClaudeCode;
}

/** The backend's sign-in to a subscription whose models it may use. */
export interface PlanSignIn {
  signOut(): Promise<void>;
}

/** The command-line tool that runs the models of a Claude plan. */
export interface ClaudeCode {
  /** Null: the one sign-in of a desktop's own backend. */
  signOut(userId: string | null): Promise<void>;
}

export const plans: Area = {
  build: (): PlanServices => ({
    chatGpt: { signOut: async () => {} },
    copilot: { signOut: async () => {} },
    claudeCode: { signOut: async () => {} },
  }),
};
