/*
 * Stacks the appearance, chat model, dictation and notification sections in that order, passing
 * them nothing, since each one reads the settings it needs by itself.
 */
import { AppearanceSection } from "./general/appearance-section.tsx";
import { DefaultModelsSection } from "./general/default-models-section.tsx";
import { DictationSection } from "./general/dictation-section.tsx";
import { NotificationsSection } from "./general/notifications-section.tsx";

/** How the person's own windows look and behave. */
export function GeneralSettings() {
  return (
    <>
      <AppearanceSection />
      <DefaultModelsSection />
      <DictationSection />
      <NotificationsSection />
    </>
  );
}
