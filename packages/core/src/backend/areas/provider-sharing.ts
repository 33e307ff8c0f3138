import type { Area } from "../area.ts";

export interface ProviderSharingServices {
  readonly providerSharing: ProviderSharing;
}

/** Model providers that one Velmora lends to another. */
export interface ProviderSharing {
  /** Ends every share of a provider that is going away. */
  providerRemoved(providerId: string): Promise<void>;
  /** Closes the link to a provider that somebody else lends. */
  forgetLink(providerId: string): void;
  close(): void;
}

export const providerSharing: Area = {
  build: (): ProviderSharingServices => ({
    providerSharing: { providerRemoved: async () => {}, forgetLink: () => {}, close: () => {} },
  }),
};
