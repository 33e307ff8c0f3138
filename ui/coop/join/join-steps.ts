/** Where somebody with an invite link stands. */
export type JoinStep =
  | { readonly name: "ask"; readonly error?: string }
  | { readonly name: "joining" }
  | {
      readonly name: "waiting";
      readonly sessionId: string;
      readonly fingerprint?: readonly string[] | undefined;
    }
  | { readonly name: "declined" };
