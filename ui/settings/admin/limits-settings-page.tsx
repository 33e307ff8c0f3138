/*
 * Puts the limits for everyone above the section on people's limits.
 */
import { LimitsForEveryone } from "../limits/limits-for-everyone.tsx";
import { LimitsPeopleSection } from "../limits/limits-people-section.tsx";

export function LimitsSettingsPage() {
  return (
    <>
      <LimitsForEveryone />
      <LimitsPeopleSection id="limits.people" />
    </>
  );
}
