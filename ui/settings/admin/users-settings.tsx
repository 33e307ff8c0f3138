/*
 * Stacks the admin's user pages: accounts first, then people waiting for approval, then invite
 * codes.
 */
import { InviteCodesSection } from "./users/invite-codes-section.tsx";
import { PendingSection } from "./users/pending-section.tsx";
import { UsersSection } from "./users/users-section.tsx";

export function UsersSettings() {
  return (
    <>
      <UsersSection />
      <PendingSection />
      <InviteCodesSection />
    </>
  );
}
