/** Who takes part in a shared session, by participant id; the host also under the empty text. */
export type Senders = ReadonlyMap<string, { readonly name: string; readonly host: boolean }>;
