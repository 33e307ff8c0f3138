/*
 * Words for the co-op roles, and the choice of roles for guests, which takes its labels from the
 * same record.
 */
import type { ParticipantRole } from "@velmora/protocol/coop";
import type { SelectOption } from "../kit/select.tsx";

export type GuestRole = Exclude<ParticipantRole, "host">;

/**
 * The `Record` type makes a role without a label fail to compile.
 */
export const coopRoleLabels: Readonly<Record<ParticipantRole, string>> = {
  host: "Host",
  editor: "Can chat",
  viewer: "Can watch",
};

/** What a host can give. */
export const coopGuestRoles: readonly SelectOption<GuestRole>[] = [
  { value: "editor", label: coopRoleLabels.editor },
  { value: "viewer", label: coopRoleLabels.viewer },
];

/** Besides the host. */
export const coopMaxGuests = 3;
