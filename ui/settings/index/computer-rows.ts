/*
 * Lists the settings entries that concern the computer the app runs on: updates, control of other
 * apps, what this machine lends to a server, and model servers found nearby. Each group goes
 * through `rowsOfPage` with the id of its page, and the results are spread into one flat array.
 * Where an entry depends on the device or the mode, its `available` holds a function from
 * conditions.ts. The function is handed over uncalled, so the literals here don't fix an answer
 * when the module loads. Those functions read the desktop bridge, the platform and the sign-in
 * mode, and treat a missing bridge part as absent.
 */
import {
  hasBrowserExtension,
  hasComputerUse,
  hasComputerUseOnMac,
  isDesktopApp,
  isOnServer,
} from "./conditions.ts";
import { rowsOfPage } from "./setting-index-row.ts";

/**
 * The order here is the order of the array, and "system" is passed twice so that the "computer"
 * entries stand between its two halves. The page comes from the first argument, not from the id:
 * "system.computerUse" belongs to "computer". Example: on Linux with `desktopBridge.computer`
 * present but no `browserExtension`, six of the nine "computer" conditions give true;
 * Accessibility and Screen recording also need `isMac`, and Browser extension has a check of its
 * own. The "lend" entries depend on not being in local mode. "system.diagnostics" has the same
 * label and description as "help.diagnostics" in personal-rows.ts, so change both together.
 */
export const computerRows = [
  ...rowsOfPage("system", [
    {
      id: "system.version",
      label: "Version",
      keywords: ["about", "release", "build", "copyright"],
    },
    {
      id: "system.updates",
      label: "Updates",
      keywords: ["new version", "upgrade", "check now", "download"],
    },
    {
      id: "system.autoUpdate",
      label: "Check for updates automatically",
      description:
        "Velmora asks for the newest version when it starts and every 5 minutes. Off: it only looks when you press Check now.",
      keywords: ["new version", "upgrade", "automatic updates"],
    },
    {
      id: "system.updateChannel",
      label: "Update channel",
      description: "Beta gets new versions before they’re released as stable.",
      keywords: ["beta", "stable", "prerelease", "early access"],
    },
    {
      id: "system.launchAtLogin",
      label: "Launch at login",
      description: "Open Velmora when you sign in to this computer.",
      keywords: ["autostart", "startup", "open automatically", "boot"],
    },
  ]),
  ...rowsOfPage("computer", [
    {
      id: "system.computerUse",
      label: "Enable computer use",
      description:
        "Let the assistant in chats and Code see and use the apps you allow on this computer.",
      keywords: ["control", "mouse", "keyboard", "screen", "apps"],
      available: hasComputerUse,
    },
    {
      id: "system.computerUnhide",
      label: "Unhide apps when Velmora finishes",
      description:
        "Apps hidden while Velmora had full control of your screen come back when it stops.",
      keywords: ["windows", "hidden apps", "restore"],
      available: hasComputerUse,
    },
    {
      id: "system.computerMoveAway",
      label: "Move Velmora to another monitor",
      description:
        "While Velmora has full control of your screen, its window goes to another monitor if there is one.",
      keywords: ["screen", "display", "second monitor"],
      available: hasComputerUse,
    },
    {
      id: "system.computerMode",
      label: "How Velmora uses the apps you allow",
      description:
        "Background: works in one app at a time in the background, without your mouse and keyboard, while you keep working. Apps you name yourself are allowed without asking; others ask first. Lists to choose from, right clicks, dragging, or an app that ignores background input need full control, which Velmora asks you for. On Linux this is “Ask per app”: you allow apps one by one and Velmora asks before it takes over your mouse and keyboard. Full control: takes over your computer as it is, any app but your denied ones, without asking.",
      keywords: ["background", "full control", "ask per app", "mouse"],
      available: hasComputerUse,
    },
    {
      id: "system.computerDenied",
      label: "Denied apps",
      description:
        "Velmora never uses these apps: asking for them is turned down without a question.",
      keywords: ["block", "forbid", "never", "blacklist"],
      available: hasComputerUse,
    },
    {
      id: "system.computerAlways",
      label: "Apps allowed for good",
      description:
        "Apps you allowed with “Always allow on this computer”; every session may use them.",
      keywords: ["always allow", "permission", "trusted apps"],
      available: hasComputerUse,
    },
    {
      id: "system.computerAccessibility",
      label: "Accessibility",
      description: "macOS lets Velmora click and type in other apps only with this permission.",
      keywords: ["macos", "permission", "privacy & security", "control"],
      available: hasComputerUseOnMac,
    },
    {
      id: "system.computerBrowser",
      label: "Browser extension",
      description:
        "Velmora for Chrome (Chrome, Brave, Edge, Arc) and Velmora for Firefox: the browser extension through which Velmora works in web pages, in tabs of its own in an orange group named after the chat, in the background. It reads pages instead of looking at them, and never uses your own tabs. With both connected, Velmora works in the browser you used last.",
      keywords: ["chrome", "firefox", "edge", "brave", "arc", "add-on", "web pages"],
      available: hasBrowserExtension,
    },
    {
      id: "system.computerScreen",
      label: "Screen recording",
      description: "macOS lets Velmora see other apps only with this permission.",
      keywords: ["macos", "permission", "screenshot", "privacy & security"],
      available: hasComputerUseOnMac,
    },
  ]),
  ...rowsOfPage("system", [
    {
      id: "system.lendScratch",
      label: "Folders for sessions without one",
      description:
        "Sessions without a folder of their own keep their files in new folders on this computer.",
      keywords: ["lending", "scratch folder", "this computer"],
      available: isOnServer,
    },
    {
      id: "system.lendSsh",
      label: "SSH hosts reached from here",
      description: "The server works on these machines through this computer, with its keys.",
      keywords: ["lending", "ssh", "remote", "keys"],
      available: isOnServer,
    },
    {
      id: "system.lendConnectors",
      label: "Connectors that run a program here",
      description: "Your connectors that start a program run it on this computer.",
      keywords: ["lending", "mcp", "stdio", "programs"],
      available: isOnServer,
    },
    {
      id: "system.lendHttp",
      label: "Addresses reached from here",
      description:
        "Model servers and connectors on your network that the server reaches through this computer.",
      keywords: ["lending", "local network", "model server", "address"],
      available: isOnServer,
    },
    {
      id: "system.lendHome",
      label: "Your instructions and skills from this computer",
      description:
        "Your AGENTS.md and skills from this computer’s home folder also count in sessions on the server.",
      keywords: ["lending", "agents.md", "home folder", "skills"],
      available: isOnServer,
    },
    {
      id: "system.diagnostics",
      label: "Copy diagnostics",
      description:
        "Puts a plain-text summary on the clipboard to paste into a bug report: version, system, the last lines of the app log and the last error. Velmora sends nothing by itself, and the text leaves out keys, addresses, message text, file paths and names.",
      keywords: ["log", "support", "debug", "bug report"],
    },
    {
      id: "system.dataFolder",
      label: "Data folder",
      description: "Where Velmora keeps its data on this computer.",
      keywords: ["storage", "files", "database", "location", "show in folder"],
    },
  ]),
  ...rowsOfPage("personal-models", [
    {
      id: "personalModels.detect",
      label: "Found on this computer",
      description:
        "Model servers answering on their default ports here (Ollama, llama.cpp, LM Studio).",
      keywords: ["ollama", "llama.cpp", "lm studio", "local models", "scan"],
      available: isDesktopApp,
    },
    {
      id: "personalModels.providers",
      label: "Models on your computers",
      description:
        "Model servers on your own computers. Only you see their models, and only while that computer is connected.",
      keywords: ["own models", "private", "local", "computer"],
    },
    {
      id: "personalModels.add",
      label: "Add model server",
      description:
        "Ollama, llama.cpp, LM Studio or another OpenAI-compatible server on this computer or its network.",
      keywords: ["ollama", "llama.cpp", "lm studio", "openai-compatible", "endpoint"],
    },
  ]),
];
