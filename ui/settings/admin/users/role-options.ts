export const ROLE_OPTIONS = [
  { value: "user", label: "User" },
  { value: "admin", label: "Admin" },
] as const;

/** The roles that an admin can give. */
export type Role = (typeof ROLE_OPTIONS)[number]["value"];
