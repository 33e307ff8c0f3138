/*
 * Lists the settings entries a person meets for their own use: appearance, default models,
 * dictation, shortcuts, account, connection, privacy and help. Groups pass through `rowsOfPage`
 * and are spread into one flat array, with "account" passed twice around "connection". Conditions
 * come from conditions.ts, the app info, the auth flags and the passkey module, and are attached
 * as references instead of being called here. A few entries also carry `admin: true`, next to or
 * without a condition. One description is computed while the module loads: it takes the host from
 * `APP.docs`, and `new URL` throws if that isn't a valid absolute URL.
 */
import { APP } from "@velmora/protocol/app";
import {
  audioGenerationAvailable,
  imageGenerationAvailable,
  videoGenerationAvailable,
} from "../../client/app-info.ts";
import { hasIdentityProviders, isLocalMode } from "../../client/auth-flags.ts";
import { passkeysAvailable } from "../../client/passkeys.ts";
import {
  canChooseConnection,
  canShareOnNetwork,
  dictationIsKnown,
  dictationIsOn,
  isOnServer,
  never,
} from "./conditions.ts";
import { rowsOfPage } from "./setting-index-row.ts";

/**
 * Dictation has three states. With `dictationEnabledCached()` at null, all six dictation
 * conditions give false; at false, the three `admin` entries pass, so it can still be found and
 * turned on; at true, the language, hold and microphone entries pass as well. In "account",
 * `isOnServer` and `isLocalMode` are opposites: sign-in entries such as the password go with a
 * server, the three screen lock entries with local mode. Sharing needs both local mode and
 * `desktopBridge.connection`, while "connection.mode" needs just the latter. "account.safeguards"
 * uses `never`, so its condition is false everywhere.
 */
export const personalRows = [
  ...rowsOfPage("general", [
    {
      id: "appearance.theme",
      label: "Theme",
      keywords: ["dark mode", "light mode", "color scheme", "appearance", "night"],
    },
    {
      id: "appearance.chatFont",
      label: "Chat font",
      keywords: ["typeface", "serif", "sans", "opendyslexic", "dyslexia", "reading"],
    },
    {
      id: "appearance.textSize",
      label: "Transcript text size",
      description: "How large messages are in chats and Code sessions.",
      keywords: ["font size", "bigger", "smaller", "zoom", "readability"],
    },
    {
      id: "appearance.transcriptWidth",
      label: "Transcript width",
      description: "How wide the column of messages may become in a large window.",
      keywords: ["column", "wide", "narrow", "line length"],
    },
    {
      id: "appearance.motion",
      label: "Motion",
      description: "Reduced stops animations. System follows the setting of this device.",
      keywords: ["animation", "reduced motion", "accessibility", "transitions"],
    },
    {
      id: "prefs.models.chat",
      label: "Default model",
      description: "New chats and Code sessions start with this model.",
      keywords: ["preferred model", "new chats", "llm"],
    },
    {
      id: "prefs.models.rememberLast",
      label: "Start with the model I used last",
      description: "The model you pick in a conversation becomes the one for the next.",
      keywords: ["last model", "previous", "sticky"],
    },
    {
      id: "prefs.models.image",
      label: "Default image model",
      description: "What makes your images unless you choose another in a conversation.",
      keywords: ["picture", "drawing", "generate images"],
      available: imageGenerationAvailable,
    },
    {
      id: "prefs.models.video",
      label: "Default video model",
      description: "What makes your videos unless you name another when you ask.",
      keywords: ["clip", "film", "generate videos"],
      available: videoGenerationAvailable,
    },
    {
      id: "prefs.models.speech",
      label: "Default speech model",
      description: "What reads text aloud for you unless you name another when you ask.",
      keywords: ["text to speech", "tts", "voice", "read aloud"],
      available: audioGenerationAvailable,
    },
    {
      id: "prefs.models.music",
      label: "Default music model",
      description: "What makes your music unless you name another when you ask.",
      keywords: ["song", "soundtrack", "audio"],
      available: audioGenerationAvailable,
    },
    {
      id: "prefs.models.sound",
      label: "Default sound effects model",
      description: "What makes your sound effects unless you name another when you ask.",
      keywords: ["noise", "effects", "sfx", "audio"],
      available: audioGenerationAvailable,
    },
    {
      id: "dictation.enabled",
      label: "Dictation",
      description: "Let people speak their messages instead of typing them.",
      keywords: ["speech to text", "voice input", "microphone", "transcription"],
      admin: true,
      available: dictationIsKnown,
    },
    {
      id: "dictation.source",
      label: "Speech-to-text service",
      description:
        "What turns speech into text: Velmora’s own model, or a speech service of a provider set up here.",
      keywords: ["dictation", "transcription", "whisper", "asr", "voice input"],
      admin: true,
      available: dictationIsKnown,
    },
    {
      id: "dictation.model",
      label: "Velmora’s speech model",
      description:
        "Nemotron 3.5 ASR from NVIDIA, run by Velmora itself: live words in about 30 languages, with nothing to set up. It is downloaded the first time someone dictates (about 715 MB) and kept.",
      keywords: ["dictation", "nemotron", "asr", "nvidia", "download", "transcription"],
      admin: true,
      available: dictationIsKnown,
    },
    {
      id: "prefs.dictation.language",
      label: "Dictation language",
      description: "The language you dictate in. Auto recognizes it by itself.",
      keywords: ["dictation", "speech", "spoken language", "transcription"],
      available: dictationIsOn,
    },
    {
      id: "prefs.dictation.holdToRecord",
      label: "Hold to record",
      description:
        "Record while the microphone button is held down. A click starts and stops in any case.",
      keywords: ["dictation", "push to talk", "walkie-talkie", "record", "microphone"],
      available: dictationIsOn,
    },
    {
      id: "dictation.microphone",
      label: "Microphone",
      description: "Which microphone this device dictates with.",
      keywords: ["dictation", "audio input", "headset", "recording device"],
      available: dictationIsOn,
    },
    {
      id: "notifications.taskFinished",
      label: "Notify me when a reply finishes",
      description: "When you aren’t looking at the conversation.",
      keywords: ["notification", "alert", "done", "finished", "desktop notifications"],
    },
    {
      id: "notifications.permissionNeeded",
      label: "Notify me when Velmora needs me",
      description: "When a conversation waits for your answer or your permission.",
      keywords: ["notification", "alert", "question", "approval", "waiting"],
    },
  ]),
  ...rowsOfPage("shortcuts", [
    {
      id: "shortcuts.app",
      label: "App shortcuts",
      description:
        "New chat, search, Settings, the sidebar and the screen lock. Change the keys or turn one off.",
      keywords: ["keyboard", "keys", "hotkeys", "key bindings", "keymap"],
    },
    {
      id: "shortcuts.messageBox",
      label: "Message box shortcuts",
      description:
        "Upload or add files and change effort. Send, new line, stop, / and @ always work the same.",
      keywords: ["keyboard", "composer", "enter", "upload", "effort", "key bindings"],
    },
  ]),
  ...rowsOfPage("account", [
    {
      id: "profile.avatar",
      label: "Profile photo",
      description: "PNG, JPEG, GIF or WebP, up to 5 MB.",
      keywords: ["picture", "image", "portrait", "profile"],
    },
    {
      id: "profile.name",
      label: "Full name",
      description: "Shown to others on this server, and beside what you write.",
      keywords: ["display name", "profile"],
    },
    {
      id: "profile.callMe",
      label: "What should Velmora call you?",
      description: "How models address you. Empty means your name.",
      keywords: ["nickname", "address", "first name", "profile"],
    },
    {
      id: "personalization.instructions",
      label: "Instructions",
      description: "What models keep in mind in every conversation you start.",
      keywords: ["custom instructions", "preferences", "about me", "personalization", "prompt"],
    },
    {
      id: "personalization.velmoraMd",
      label: "Your VELMORA.md",
      description:
        "Your own instruction file for Code sessions, in every folder. Where a project’s file disagrees, yours wins.",
      keywords: ["memory file", "instruction file", "agents.md", "markdown", "personalization"],
    },
    {
      id: "remoteControl",
      label: "Remote control",
      description:
        "Continue your sessions from your other browsers and devices. Off: each session stays with the device that started it.",
      keywords: ["other devices", "phone", "continue elsewhere", "sync"],
    },
    {
      id: "personalization.personality",
      label: "Personality",
      description: "The manner in which models answer you.",
      keywords: ["tone", "character", "voice", "friendly", "personalization"],
    },
    {
      id: "personalization.responseStyle",
      label: "Response style",
      description: "How long and how formal answers are.",
      keywords: ["concise", "formal", "explanatory", "tone", "length", "personalization"],
    },
  ]),
  ...rowsOfPage("connection", [
    {
      id: "connection.mode",
      label: "Where Velmora runs",
      description:
        "On this computer, or on a Velmora server you sign in to. Switching deletes nothing: switch back any time.",
      keywords: ["server", "local", "this computer", "self-hosted", "switch"],
      available: canChooseConnection,
    },
    {
      id: "connection.share",
      label: "Share on your network",
      description:
        "Other devices on your network open Velmora on this computer in a browser or the Velmora app, and sign in as you with a password. They work in your chats, with your models and in your folders.",
      keywords: ["lan", "wifi", "phone", "other devices", "network", "host"],
      available: canShareOnNetwork,
    },
    {
      id: "connection.shareSwitch",
      label: "Let other devices use Velmora here",
      description:
        "Asks for a password and a port, then other devices on your network can sign in. Off signs them out.",
      keywords: ["lan", "wifi", "port", "network", "password"],
      available: canShareOnNetwork,
    },
  ]),
  ...rowsOfPage("account", [
    {
      id: "account.username",
      label: "Username",
      description: "What you sign in with.",
      keywords: ["login", "sign in", "user name"],
      available: isOnServer,
    },
    {
      id: "account.password",
      label: "Password",
      description: "Changing it signs you out everywhere else.",
      keywords: ["change password", "login", "credentials", "security"],
      available: isOnServer,
    },
    {
      id: "account.signOut",
      label: "Log out",
      description: "Ends your sign-in on this device.",
      keywords: ["sign out", "logout", "leave"],
      available: isOnServer,
    },
    {
      id: "account.logoutEverywhere",
      label: "Log out of all devices",
      description: "Ends every sign-in of your account, this one included.",
      keywords: ["sign out", "logout", "lost device", "stolen", "security"],
      available: isOnServer,
    },
    {
      id: "account.safeguards",
      label: "Content safeguards",
      description: "Extra limits on what models write for you. Your administrator manages them.",
      available: never,
    },
    {
      id: "account.sessions",
      label: "Active sessions",
      description: "Browsers and apps that are signed in to your account.",
      keywords: ["sign-ins", "browsers", "revoke", "logged in", "security"],
      available: isOnServer,
    },
    {
      id: "account.devices",
      label: "Devices",
      description: "Computers and browsers that are linked to your account.",
      keywords: ["computers", "linked", "desktop app", "browser extension"],
      available: isOnServer,
    },
    {
      id: "account.phone",
      label: "Pair mobile app",
      description:
        "The QR icon in the Profile heading shows a code that the Velmora app on your phone scans to sign in as you, with no address or password to type. The code works once, for five minutes, and a confirmation tells you which phone signed in.",
      keywords: ["qr code", "mobile", "android", "iphone", "ios", "scan"],
    },
    {
      id: "account.screenLock",
      label: "Screen lock",
      description:
        "Hides Velmora until you enter your PIN or password. Your data on this computer is not encrypted by it.",
      keywords: ["pin", "privacy", "lock screen", "security"],
      available: isLocalMode,
    },
    {
      id: "account.lockSecret",
      label: "PIN or password",
      description: "What unlocks Velmora on this computer.",
      keywords: ["unlock", "code", "screen lock"],
      available: isLocalMode,
    },
    {
      id: "account.autoLock",
      label: "Lock when inactive",
      description: "Locks the screen when you haven’t used Velmora for a while.",
      keywords: ["idle", "timeout", "minutes", "screen lock"],
      available: isLocalMode,
    },
    {
      id: "account.passkeys",
      label: "Passkeys",
      description: "Sign in with your fingerprint, face or device PIN instead of a password.",
      keywords: ["webauthn", "fingerprint", "face", "touch id", "windows hello", "security key"],
      available: passkeysAvailable,
    },
    {
      id: "account.identities",
      label: "Connected sign-ins",
      description: "Accounts elsewhere that sign you in here.",
      keywords: ["sso", "oidc", "google", "identity provider", "connect"],
      available: hasIdentityProviders,
    },
  ]),
  ...rowsOfPage("privacy", [
    {
      id: "privacy.retention",
      label: "Keep conversations",
      description:
        "Conversations untouched for longer than this are deleted once a day. Pinned ones stay.",
      keywords: ["delete old chats", "history", "expire", "automatic deletion"],
    },
    {
      id: "privacy.temporaryChats",
      label: "Temporary chats",
      description:
        "Temporary chats never appear in your history and are deleted when you leave them. Starting fresh also keeps your memory, personal instructions and projects away from the model.",
      keywords: ["incognito", "private", "ghost", "no history"],
    },
    {
      id: "privacy.export",
      label: "Export your data",
      description:
        "A zip with all your conversations (as JSON and Markdown), projects, artifacts, files and memory.",
      keywords: ["download", "backup", "zip", "gdpr", "takeout", "my data"],
    },
    {
      id: "privacy.deleteConversations",
      label: "Delete all conversations",
      description:
        "Every chat and Code session, with its messages, files and artifacts. Projects stay. This can’t be undone.",
      keywords: ["remove", "erase", "clear history", "wipe"],
    },
  ]),
  ...rowsOfPage("help", [
    {
      id: "help.reportIssue",
      label: "Report an issue",
      description:
        "Tell the developer what went wrong. You see everything that is sent before it goes.",
      keywords: ["bug", "problem", "feedback", "crash", "support"],
    },
    {
      id: "help.requestFeature",
      label: "Request a feature",
      description: "Tell the developer what you miss.",
      keywords: ["idea", "suggestion", "wish", "feedback"],
    },
    {
      id: "help.reportsAllowed",
      label: "Allow reports to the Velmora developer",
      description: "Lets people on this server send reports and feature requests. Off hides both.",
      keywords: ["feedback", "bug reports", "privacy", "telemetry"],
      admin: true,
    },
    {
      id: "help.docs",
      label: "Documentation",
      description: `${new URL(APP.docs).host}: guides, settings and what every feature does.`,
      keywords: ["manual", "guide", "help", "how to"],
    },
    {
      id: "help.diagnostics",
      label: "Copy diagnostics",
      description:
        "Puts a plain-text summary on the clipboard to paste into a bug report: version, system, the last lines of the app log and the last error. Velmora sends nothing by itself, and the text leaves out keys, addresses, message text, file paths and names.",
      keywords: ["log", "support", "version", "debug", "bug report"],
    },
  ]),
];
