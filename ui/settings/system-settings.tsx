import { AppSection } from "./system/app-section.tsx";
import { ComputerSection } from "./system/computer-section.tsx";
import { LendingSection } from "./system/lending-section.tsx";

/** The desktop app itself, this computer, and what a server may use of it. */
export function SystemSettings() {
  return (
    <>
      <AppSection />
      <ComputerSection />
      <LendingSection />
    </>
  );
}
