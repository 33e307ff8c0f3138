import type { ProviderConfig } from "@velmora/protocol/settings";
import type { AdapterDeps, ServerLimits } from "../model-adapter.ts";

/** A provider and the way to it: straight from here, or through its owner's computer. */
export interface ReachableProvider {
  readonly config: ProviderConfig;
  readonly deps: AdapterDeps;
  /** The queue of its model server, which it may share with other providers. */
  readonly server: string;
  /** Asked at each admission, so that changed settings hold at once. */
  readonly limits: () => ServerLimits;
  /** The owner's own key. Without this, the settings say which key it is. */
  readonly ownKey?: () => Promise<string | undefined>;
  /** Whose provider it is and where it runs: an adapter made for one way isn't used for another. */
  readonly route?: readonly string[];
}
