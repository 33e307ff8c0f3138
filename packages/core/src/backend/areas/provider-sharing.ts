import { systemClock } from "../../clock.ts";
import { LentBlobs } from "../../coop/sharing/lent-blobs.ts";
import { RELAY_IS_OFF } from "../../coop/sharing/redeem-share-code.ts";
import { ShareHost } from "../../coop/sharing/share-host.ts";
import { joinShare } from "../../coop/sharing/share-relay.ts";
import { SharedLinks } from "../../coop/sharing/shared-links.ts";
import type { Area } from "../area.ts";
import { coopRelayUrl } from "../coop/relay.ts";
import { shareHandlers } from "../handlers/shares.ts";
import type { Services } from "../services.ts";
import { shareHostDependencies, sharingName } from "./provider-sharing-dependencies.ts";

export interface ProviderSharingServices {
  /** Lends model providers of this backend to others. */
  readonly shareHost: ShareHost;
  /** The providers that others lend to this one. */
  readonly sharedLinks: SharedLinks;
  /** What came with the requests of others, for the adapters that answer them. */
  readonly lentBlobs: LentBlobs;
}

export const providerSharing: Area = { handlers: [shareHandlers], build };

function build(services: Services): ProviderSharingServices {
  const { platform, secrets } = services;
  return {
    shareHost: new ShareHost(shareHostDependencies(services)),
    sharedLinks: new SharedLinks({
      secrets,
      join: async (options) => {
        // The share names its relay, but whoever turned that off wants no connection to any.
        if (coopRelayUrl(platform) === null) throw new Error(RELAY_IS_OFF);
        return joinShare(options);
      },
      ...sharingName(platform),
      clock: systemClock,
      warn: (message, error) => platform.logger.error(message, error),
    }),
    lentBlobs: new LentBlobs(),
  };
}

/** In the background: the relay may take its time to answer. */
export function resumeSharing({ platform, shareHost }: Services): void {
  if (coopRelayUrl(platform) === null) return;
  shareHost
    .start()
    .catch((error) => platform.logger.error("shared providers could not start", error));
}
