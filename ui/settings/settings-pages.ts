/*
 * Maps section ids to lazily loaded page components. Each entry pairs the name of an export with
 * an import function that doesn't run until React first renders that page. The pane looks pages up
 * here by id and supplies the Suspense fallback and the error boundary that lazy components need.
 * The entries are built once, when the module loads, so each page keeps one component identity;
 * creating them during a render would remount the page and lose its state.
 */
import { type ComponentType, lazy } from "react";

/** Loads a page with its first showing: most people see few of them. */
function page<Name extends string>(
  name: Name,
  load: () => Promise<Record<Name, ComponentType>>,
): ComponentType {
  // React calls this on the first render and keeps the promise, so later showings reuse the loaded
  // page. A failed import is thrown to the nearest error boundary.
  return lazy(async () => {
    // React's lazy expects a default export, while the pages use named ones, so the named
    // component is wrapped as the default. The type parameter ties the name to the module: a
    // misspelled export name fails type checking.
    const Page: ComponentType = (await load())[name];
    return { default: Page };
  });
}

/** The page of each section of the settings. Only Customize, which shows some too, also imports pages. */
export const SETTINGS_PAGES: Readonly<Record<string, ComponentType>> = {
  general: page("GeneralSettings", () => import("./general-settings.tsx")),
  computer: page("ComputerUseSettings", () => import("./computer-use-settings.tsx")),
  connection: page("ConnectionSettings", () => import("./connection-settings.tsx")),
  shortcuts: page("ShortcutsSettings", () => import("./shortcuts-settings.tsx")),
  account: page("AccountSettings", () => import("./account-settings.tsx")),
  privacy: page("PrivacySettings", () => import("./privacy-settings.tsx")),
  memory: page("MemorySettings", () => import("./memory-settings.tsx")),
  usage: page("UsageSettings", () => import("./usage-settings.tsx")),
  code: page("CodeSettings", () => import("./code-settings.tsx")),
  folders: page("FoldersSettings", () => import("./folders-settings.tsx")),
  cloud: page("CloudSettings", () => import("./cloud-settings.tsx")),
  "personal-models": page("PersonalModelsSettings", () => import("./personal-models-settings.tsx")),
  skills: page("SkillsSettings", () => import("./skills-settings.tsx")),
  system: page("SystemSettings", () => import("./system-settings.tsx")),
  help: page("HelpSettings", () => import("./help-settings.tsx")),
  providers: page("ProvidersSettings", () => import("./admin/providers-settings.tsx")),
  "image-providers": page("MediaSettings", () => import("./admin/media-settings.tsx")),
  models: page("ModelsSettings", () => import("./admin/models-settings.tsx")),
  decisions: page("DecisionModelsSettings", () => import("./admin/decision-models-settings.tsx")),
  capabilities: page("CapabilitiesSettings", () => import("./admin/capabilities-settings.tsx")),
  "admin-code": page("AdminCodeSettings", () => import("./admin/admin-code-settings.tsx")),
  connectors: page("AdminConnectorsPage", () => import("./admin/admin-connectors-page.tsx")),
  plugins: page("PluginsSettings", () => import("./admin/plugins-settings.tsx")),
  secrets: page("SecretsSettings", () => import("./admin/secrets-settings.tsx")),
  users: page("UsersSettings", () => import("./admin/users-settings.tsx")),
  limits: page("LimitsSettingsPage", () => import("./admin/limits-settings-page.tsx")),
  server: page("ServerSettings", () => import("./admin/server-settings.tsx")),
  activity: page("ActivitySettings", () => import("./admin/activity-settings.tsx")),
  developer: page("DeveloperSettings", () => import("./admin/developer-settings.tsx")),
};
