/*
 * Shows the account's avatar, or a round placeholder when there is none.
 */
import type { UserSummary } from "@velmora/protocol/accounts";
import { UserRound } from "lucide-react";
import { blobUrl } from "../../client/blob-url.ts";

/** The person's photo at full size, else the first letter of their name. */
export function ProfilePhoto({ account }: { account: UserSummary }) {
  if (account.avatar)
    return (
      <img src={blobUrl(account.avatar)} alt="" className="size-16 rounded-full object-cover" />
    );
  // Spreading the name splits it by code point, so a leading emoji stays whole. A blank name has
  // no first element, and the icon takes its place.
  return (
    <span
      aria-hidden
      className="grid size-16 place-items-center rounded-full bg-accent text-[1.375rem] font-medium text-on-accent select-none"
    >
      {[...account.name.trim()][0]?.toUpperCase() ?? <UserRound size={28} strokeWidth={1.75} />}
    </span>
  );
}
