/*
 * Holds the search rows for the pages usage, code, folders, cloud and skills, as one flat array.
 * Rows are written without a page; each group goes through `rowsOfPage`, which copies its rows and
 * stamps the page on them. `SettingsIndex` spreads the result between `personalRows` and
 * `computerRows`, so the order of groups and rows here also settles which of two equally good
 * matches comes first. The availability functions from app-info are handed over uncalled: calling
 * one here would fix its answer at the moment the module loads, and a later change would not reach
 * the search.
 */
import {
  audioGenerationAvailable,
  imageGenerationAvailable,
  usageLimitsAvailable,
  videoGenerationAvailable,
} from "../../client/app-info.ts";
import { rowsOfPage } from "./setting-index-row.ts";

/**
 * The page of a row comes from its group, not from its id: `prefs.permissions.allow`,
 * `git.authorName` and `appearance.interfaceFont` all belong to the page code. Moving a row to
 * another group therefore changes where its search result leads, while its id must stay equal to
 * the mark on the page. An id may also be the start of another, as `cloud.github` is of
 * `cloud.github.clientId`, so ids have to be compared whole. `admin` and `available` are
 * independent and can both apply: `usage.people` has the two, `usage.prices` only the first,
 * `usage.limits` only the second.
 */
export const workRows = [
  ...rowsOfPage("usage", [
    {
      id: "usage.overview",
      label: "Your usage",
      description: "Tokens, requests and cost of your conversations, including deleted ones.",
      keywords: ["tokens", "cost", "spend", "statistics", "requests"],
    },
    {
      id: "usage.byDay",
      label: "Tokens by day",
      keywords: ["chart", "statistics", "history", "daily"],
    },
    {
      id: "usage.byModel",
      label: "By model",
      description: "Tokens, cost and average output speed of each model.",
      keywords: ["speed", "tokens per second", "cost", "statistics"],
    },
    {
      id: "usage.images",
      label: "Images",
      description:
        "Images each model made and what they cost. A cost marked “estimate” comes from a price list, because the service didn’t report one.",
      keywords: ["pictures", "cost", "statistics"],
      available: imageGenerationAvailable,
    },
    {
      id: "usage.limits",
      label: "Your limits",
      description:
        "What an admin lets you use, and how much of it you have used. Tokens, cost and requests count across all of your chats and Code sessions, including deleted ones. A cost limit counts only requests to models with a price.",
      keywords: ["quota", "allowance", "budget", "remaining"],
      available: usageLimitsAvailable,
    },
    {
      id: "usage.people",
      label: "Limits by person",
      description:
        "Everyone’s usage against their limits, with who is near or at one. Edit a person’s limits here or under Admin › Limits.",
      keywords: ["quota", "budget", "team", "who"],
      admin: true,
      available: usageLimitsAvailable,
    },
    {
      id: "usage.videos",
      label: "Videos",
      description:
        "Videos each model made, how many seconds of video that is and what it cost. A cost marked “estimate” comes from a price list, because the service didn’t report one.",
      keywords: ["clips", "cost", "statistics"],
      available: videoGenerationAvailable,
    },
    {
      id: "usage.audio",
      label: "Sounds",
      description:
        "Speech, music and sound effects each model made, how long they are in all, the characters read out and what it cost. A cost marked “estimate” comes from a price list, because the service didn’t report one.",
      keywords: ["speech", "music", "cost", "statistics"],
      available: audioGenerationAvailable,
    },
    {
      id: "usage.prices",
      label: "Prices",
      description:
        "Dollars per million tokens, per model, in place of the provider’s list price (Anthropic, OpenAI and Mistral models without one here use it). A price counts for requests made after it is set.",
      keywords: ["pricing", "dollars", "cost per token", "rates"],
      admin: true,
    },
  ]),
  ...rowsOfPage("code", [
    {
      id: "prefs.permissions.allow",
      label: "Always-allowed actions",
      description: "What Code sessions and tasks may do without asking you.",
      keywords: ["rules", "permissions", "always allow", "approve", "commands"],
    },
    {
      id: "code.explainChanges",
      label: "Explain each change",
      description: "Permission requests for edits say why the model wants to make them.",
      keywords: ["reason", "why", "edits", "permission"],
    },
    {
      id: "code.syntaxTheme",
      label: "Code appearance",
      description: "The colors of code, in the light and in the dark theme.",
      keywords: ["syntax highlighting", "colors", "editor theme"],
    },
    {
      id: "code.transcriptView",
      label: "Default transcript view",
      description: "How much of a session’s work is open when you come to it.",
      keywords: ["verbose", "thinking", "details", "expand"],
    },
    {
      id: "code.permanentGoalMode",
      label: "Permanent goal mode",
      description:
        "Off by default. In Code and Chat tasks, remind the assistant about unfinished todos and automatically continue a finished reply while its task list makes progress, up to four times. This can use more tokens; stops when it asks you a question.",
      keywords: ["todos", "continue", "autonomous", "keep going", "task list"],
    },
    {
      id: "code.suggestions",
      label: "Suggested replies",
      description: "The message box proposes what you may want to say next. Tab takes it.",
      keywords: ["autocomplete", "next message", "proposal", "tab"],
    },
    {
      id: "code.font",
      label: "Code font",
      description: "A font installed on this device, for code and terminals.",
      keywords: ["monospace", "editor font", "terminal font", "ligatures"],
    },
    {
      id: "git.authorName",
      label: "Commit author name",
      description:
        "Stands on commits that Velmora makes for you. Empty leaves it to the repository.",
      keywords: ["git", "commits", "identity"],
    },
    {
      id: "git.authorEmail",
      label: "Commit author email",
      description:
        "Stands on commits that Velmora makes for you. Empty leaves it to the repository.",
      keywords: ["git", "commits", "identity", "mail"],
    },
    {
      id: "appearance.interfaceFont",
      label: "Interface font",
      description: "The typeface of everything but answers and code.",
      keywords: ["typeface", "opendyslexic", "dyslexia", "system font"],
    },
  ]),
  ...rowsOfPage("folders", [
    {
      id: "folders.list",
      label: "Folders",
      description:
        "Folders you opened for Code sessions. Their tools run on the computer the folder is on, and can run any command there as you.",
      keywords: ["workspaces", "projects", "directories", "repositories", "trust"],
    },
    {
      id: "folders.ssh",
      label: "SSH connections",
      description:
        "Remote machines you work on over SSH: their host, port and key, and whether Velmora keeps a password for them.",
      keywords: ["remote", "host", "server", "key", "port"],
    },
  ]),
  ...rowsOfPage("cloud", [
    {
      id: "cloud.github",
      label: "GitHub",
      description: "For codespaces, and for working in your private repositories.",
      keywords: ["account", "token", "connect", "repositories"],
    },
    {
      id: "cloud.github.clientId",
      label: "GitHub OAuth app",
      description:
        "The client id of an OAuth app on GitHub with the device flow enabled. People can then sign in with GitHub instead of pasting a token.",
      keywords: ["client id", "device flow", "sign in with github"],
      admin: true,
    },
    {
      id: "cloud.codespaces",
      label: "Codespaces",
      description:
        "Cloud machines on GitHub for Code sessions. Each one stops after its idle timeout and runs at most 12 hours at a time.",
      keywords: ["cloud machine", "remote", "github", "virtual machine"],
    },
  ]),
  ...rowsOfPage("skills", [
    {
      id: "skills.list",
      label: "Skills",
      description:
        "Instructions and scripts that sessions load when a task needs them, or that you start with /name. They come from the folder a session works in, from the skills installed for everyone, and from plugins.",
      keywords: ["commands", "slash", "instructions", "scripts", "skill.md"],
    },
    {
      id: "skills.install",
      label: "Install from GitHub",
      description:
        "A repository or a folder in one, as owner/repo, owner/repo@ref/path or a GitHub web address. Skills installed with other tools, like npx skills, show up by themselves and are removed with the tool that installed them.",
      keywords: ["repository", "add skill", "download"],
      admin: true,
    },
  ]),
];
