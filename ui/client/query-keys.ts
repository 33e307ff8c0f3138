import type { Mode } from "@velmora/protocol/settings";
import type { ArtifactType } from "@velmora/protocol/workspaces";

/**
 * The names under which the window keeps what the server told it. A key also stands for all keys
 * that begin with it: `account` covers the person's sign-ins, devices and passkeys.
 */
export const queryKeys = {
  settings: ["settings"],
  sessions: (
    mode?: Mode,
    projectId?: string,
    query?: string,
    archived: "active" | "archived" | "all" = "active",
  ) => ["sessions", mode ?? null, projectId ?? null, query ?? "", archived] as const,
  sideChats: (sessionId: string) => ["sideChats", sessionId] as const,
  groups: ["groups"],
  models: ["models"],
  providers: ["providers"],
  personalProviders: ["personalProviders"],
  personalImageProviders: ["personalImageProviders"],
  imageModels: ["imageModels"],
  imageProviders: ["imageProviders"],
  generatedImages: ["generatedImages"],
  projects: ["projects"],
  project: (id: string) => ["project", id] as const,
  secrets: ["secrets"],
  appInfo: ["appInfo"],
  prefs: ["prefs"],
  account: ["account"],
  authSessions: ["account", "sessions"],
  devices: ["account", "devices"],
  lending: ["lending"],
  connection: ["connection"],
  passkeys: ["account", "passkeys"],
  identities: ["account", "identities"],
  screenLock: ["screenLock"],
  usage: ["usage"],
  limits: ["limits"],
  limitsEveryone: ["limits", "everyone"],
  github: ["github"],
  codespaces: ["codespaces"],
  githubRepos: ["github", "repos"],
  searchStatus: ["search", "status"],
  chatgpt: ["chatgpt"],
  planUsage: (ref: string) => ["plan-usage", ref] as const,
  copilot: ["copilot"],
  claudeCode: ["claudeCode"],
  openrouter: ["openrouter"],
  shares: ["shares"],
  ssh: ["ssh"],
  users: ["users"],
  invites: ["invites"],
  systemInstructions: ["systemInstructions"],
  workspaces: ["workspaces"],
  skills: ["skills"],
  plugins: ["plugins"],
  mcp: ["mcp"],
  memory: ["memory"],
  /** All that is read of one folder; its queries add a kind and what they ask for. */
  workspace: (id: string) => ["workspace", id] as const,
  artifacts: (type: ArtifactType | null) => ["artifacts", type] as const,
  checkpoints: (sessionId: string) => ["checkpoints", sessionId] as const,
  dictation: ["dictation"],
  decisions: ["decisions"],
} as const;

export const detectedProvidersKey = ["providers.detect"] as const;
export const detectedImageProvidersKey = ["imageProviders.detect"] as const;
