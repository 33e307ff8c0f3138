import { ShareTerms } from "@velmora/protocol/models";
import { z } from "zod";
import { OfferedModel } from "./share-messages.ts";

/** What the recipient keeps of a share, among the secrets. */
export const ReceivedShare = z.object({
  relayUrl: z.string(),
  roomId: z.string(),
  memberSecret: z.string(),
  /** The sharer's lasting public key, the only one that is accepted from now on. */
  hostKey: z.string(),
  /** Made for this share alone, so that two sharers can't tell that they know the same recipient. */
  staticKey: z.string(),
  /** As the sharer told last; so are the models. */
  share: ShareTerms,
  models: z.array(OfferedModel),
  /** Why the share ended, once it has. */
  ended: z.string().optional(),
});
export type ReceivedShare = z.infer<typeof ReceivedShare>;
