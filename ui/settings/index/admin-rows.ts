/*
 * Describes the settings on the admin pages as data: for each one an id, a label, usually a
 * description, and keywords. `rowsOfPage` takes a page id with that page's entries, and the
 * results are spread into one flat array that keeps the order written here. Entries that do not
 * apply everywhere carry an `available` condition, given as a reference and not called here. Apart
 * from those conditions the texts are fixed, so they do not follow changes in the settings they
 * describe.
 */
import { auditLogAvailable } from "../../client/app-info.ts";
import { hasOwnSpeech } from "./conditions.ts";
import { rowsOfPage } from "./setting-index-row.ts";

/**
 * A row's page comes from the `rowsOfPage` argument, not from its id: `memory.manualEditing` and
 * the `safeguards` rows belong to `capabilities`. Ids must stay unique across all groups.
 * `description` may be left out, as for the connector logs. Keywords add words a person might use
 * that the label lacks, such as "sso" for single sign-on. Limits quoted in the texts, like 7 to
 * 365 days for activity, are plain words and need editing when the real limit changes. In the
 * secrets text, the backslash keeps `${secret:id}` literal inside the template string.
 */
export const adminRows = [
  ...rowsOfPage("capabilities", [
    {
      id: "capabilities.webSearch.enabled",
      label: "Web search",
      description:
        "Let chats look things up on the web. Nothing to set up: Velmora searches by itself.",
      keywords: ["internet", "look up", "browse", "online"],
    },
    {
      id: "capabilities.webSearch.provider",
      label: "Search engine",
      description:
        "Built-in search needs no account or key. Use your own SearXNG, Brave Search or Tavily to keep searches on a service you choose.",
      keywords: ["searxng", "brave", "tavily", "built-in", "internet"],
    },
    {
      id: "capabilities.webSearch.status",
      label: "Test search",
      description:
        "Searches are sent to the engine that answers, as a browser would send them; news searches also go to Bing News and Google News, and programming searches to Stack Overflow, Hacker News and GitHub. The server or this computer then opens the first result pages, and your own SearXNG keeps searches off third parties.",
      keywords: ["check", "try", "engine", "bing", "working"],
    },
    {
      id: "capabilities.webSearch.url",
      label: "SearXNG URL",
      description: "Base URL of your instance. JSON output must be enabled in its settings.yml.",
      keywords: ["searxng", "instance", "address", "web search"],
    },
    {
      id: "capabilities.webSearch.apiKey",
      label: "Search API key",
      description: "Stored encrypted in the secret store, never in settings files.",
      keywords: ["brave", "tavily", "token", "web search"],
    },
    {
      id: "capabilities.webFetch",
      label: "Web fetch",
      description: "Let chats read web pages and documents by URL.",
      keywords: ["read pages", "url", "links", "download", "internet"],
    },
    {
      id: "prompts.organizationInstructions",
      label: "Instructions for every conversation",
      description:
        "What models are told in every chat and Code session, for every account, ahead of anything a person or project asks. Applies to new conversations. Code and chats working in a folder also follow the system AGENTS.md (Admin › Code).",
      keywords: ["system prompt", "organization", "company", "rules", "everyone"],
    },
    {
      id: "memory.manualEditing",
      label: "Let people edit memory by hand",
      description:
        "Adds Edit to every memory entry in Settings › Memory, for changing its title, summary and details directly. Without it, memory changes only through Velmora.",
      keywords: ["edit memory", "change entries", "by hand"],
    },
    {
      id: "safeguards.enabled",
      label: "Extra safeguards for everyone",
      description:
        "Off by default: models then follow only their own and their provider's rules. When on, the categories below apply to every conversation, except for people Users sets otherwise.",
      keywords: ["safety", "content filter", "moderation", "guardrails"],
    },
    {
      id: "safeguards.categories.sexual",
      label: "Explicit sexual content",
      description:
        "Erotica and graphic sexual material. Sex education and health questions are still answered.",
      keywords: ["safety", "adult", "erotica", "nsfw", "moderation"],
    },
    {
      id: "safeguards.categories.hate",
      label: "Hate and violent extremism",
      description:
        "Content that demeans people for who they are, and extremist propaganda. Every political view can still be discussed and argued.",
      keywords: ["safety", "extremism", "racism", "moderation"],
    },
    {
      id: "safeguards.categories.harassment",
      label: "Harassment of private people",
      description:
        "Threats and insults aimed at real private people, and help finding where they live or work.",
      keywords: ["safety", "bullying", "doxxing", "threats", "moderation"],
    },
    {
      id: "safeguards.categories.selfHarm",
      label: "Self-harm",
      description:
        "No methods or doses for someone who seems at risk; the model answers with care and points to help.",
      keywords: ["safety", "suicide", "crisis", "moderation"],
    },
    {
      id: "safeguards.profile",
      label: "Younger people",
      description:
        "For accounts that may belong to someone under 18: no romantic role-play, and no instructions for alcohol, drugs or risky stunts.",
      keywords: ["safety", "minors", "teenagers", "children", "school", "under 18"],
    },
    {
      id: "safeguards.crisisResources",
      label: "Crisis resource",
      description:
        "A helpline or service the self-harm safeguard can point to, such as a national number.",
      keywords: ["safety", "helpline", "hotline", "emergency", "phone number"],
    },
  ]),
  ...rowsOfPage("admin-code", [
    {
      id: "permissions.defaultMode",
      label: "Default permission mode",
      description:
        "How much Code sessions may do without asking, until a person chooses otherwise.",
      keywords: ["ask first", "auto", "plan", "bypass"],
    },
    {
      id: "permissions.allow",
      label: "Allow rules",
      description: "Actions that run without a question, for everyone.",
      keywords: ["rules", "always allow", "commands", "permissions"],
    },
    {
      id: "permissions.ask",
      label: "Ask rules",
      description: "Actions that always ask first, even where a rule allows them.",
      keywords: ["rules", "confirm", "question", "permissions"],
    },
    {
      id: "permissions.deny",
      label: "Deny rules",
      description: "Actions that are never allowed, whatever else is set.",
      keywords: ["rules", "block", "forbid", "never", "permissions"],
    },
    {
      id: "permissions.additionalDirectories",
      label: "Additional directories",
      description: "Folders outside a session’s own that its tools may read and change.",
      keywords: ["folders", "paths", "access", "outside"],
    },
    {
      id: "ultracode.enabled",
      label: "Ultracode",
      description:
        "The last effort level in Code, on every model: the model plans, has up to 24 sub-agents per request investigate and check its work, and uses far more tokens. Off: sessions that chose it run at Extra.",
      keywords: ["effort", "sub-agents", "maximum", "tokens"],
    },
    {
      id: "compat.claudeCode",
      label: "Claude Code compatibility",
      description:
        "Also read the CLAUDE.md files, skills, commands, agents and hooks that were made for Claude Code.",
      keywords: ["claude.md", "plugins", "settings", "import"],
    },
    {
      id: "hooks",
      label: "Hooks",
      description:
        "Commands that run at certain moments of a session, such as before a tool is used.",
      keywords: ["commands", "events", "scripts", "automation", "before tool use"],
    },
    {
      id: "checkpoints.retentionDays",
      label: "Keep checkpoints for",
      description: "How long the files of earlier states of a session can be brought back.",
      keywords: ["rewind", "undo", "restore", "days", "storage"],
    },
    {
      id: "instructions.system",
      label: "System AGENTS.md",
      description:
        "What models are told in every Code session and every chat that works in a folder, for everyone.",
      keywords: ["agents.md", "instruction file", "system prompt", "rules"],
    },
  ]),
  ...rowsOfPage("connectors", [
    {
      id: "connectors.list",
      label: "Connectors",
      description:
        "MCP servers that give sessions tools from other services. People turn them on in each session, and their tools ask before they run unless you allow them here.",
      keywords: ["mcp", "servers", "tools", "integrations", "model context protocol"],
    },
  ]),
  ...rowsOfPage("plugins", [
    {
      id: "plugins.installed",
      label: "Installed plugins",
      description:
        "Bundles of skills, commands and agents. Turning one off takes what it brings out of every session. Plugins installed with Claude Code can only be turned on or off here.",
      keywords: ["extensions", "bundles", "skills", "agents", "commands"],
    },
    {
      id: "plugins.marketplace",
      label: "Add from a marketplace",
      description:
        "A marketplace is a GitHub repository with a .claude-plugin/marketplace.json, as Claude Code uses, given as owner/repo or as the repository’s GitHub web address.",
      keywords: ["extensions", "github", "install", "catalog"],
    },
  ]),
  ...rowsOfPage("secrets", [
    {
      id: "secrets.list",
      label: "Keys and secrets",
      description: `API keys and tokens, kept encrypted. Settings refer to them as \${secret:id}; their values never leave the backend.`,
      keywords: ["api key", "token", "password", "credentials", "encrypted"],
    },
  ]),
  ...rowsOfPage("limits", [
    {
      id: "limits.tokensPerDay",
      label: "Tokens per person per day",
      description:
        "Input, output and cache tokens of text models, counted across all of a person’s conversations, including deleted ones. A day is a UTC day and resets at 00:00 UTC. Empty means no limit.",
      keywords: ["quota", "budget", "usage", "daily"],
    },
    {
      id: "limits.tokensPer30Days",
      label: "Tokens per person per 30 days",
      description: "The same count over today and the 29 days before it. Empty means no limit.",
      keywords: ["quota", "budget", "usage", "monthly"],
    },
    {
      id: "limits.costUsdPerDay",
      label: "Cost per person per day",
      description:
        "In dollars. Counts only requests to models that have a price (Settings › Usage › Prices); local models cost nothing here, so limit them by tokens. Empty means no limit.",
      keywords: ["quota", "budget", "spend", "dollars", "daily"],
    },
    {
      id: "limits.costUsdPer30Days",
      label: "Cost per person per 30 days",
      description:
        "In dollars over today and the 29 days before it, for requests to models that have a price. Empty means no limit.",
      keywords: ["quota", "budget", "spend", "dollars", "monthly"],
    },
    {
      id: "limits.requestsPerHour",
      label: "Requests per person per hour",
      description:
        "Model requests in the last 60 minutes, including titles, memory updates and sub-agents. Requests under way count too. Empty means no limit.",
      keywords: ["quota", "rate limit", "usage", "hourly"],
    },
    {
      id: "limits.people",
      label: "People",
      description:
        "Each person’s usage against their limits. Raise or lower a limit for one person, lift one, or exempt them from all. Admins are not exempt unless you say so.",
      keywords: ["quota", "exempt", "exception", "individual"],
    },
  ]),
  ...rowsOfPage("users", [
    {
      id: "users.list",
      label: "Users",
      description: "Everyone who can sign in, with their role and status.",
      keywords: ["accounts", "people", "members", "role", "admin", "add person"],
    },
    {
      id: "users.pending",
      label: "Waiting for approval",
      description: "People who signed up themselves. Approve them to let them in.",
      keywords: ["approve", "requests", "sign-ups", "new accounts"],
    },
    {
      id: "users.invites",
      label: "Invite codes",
      description:
        "Each code creates one account and expires after 7 days. Only the last group of a code is shown here.",
      keywords: ["invitation", "join", "sign-up link", "add person"],
    },
  ]),
  ...rowsOfPage("server", [
    {
      id: "server.version",
      label: "Server version",
      description: "The version of Velmora this server runs.",
      keywords: ["version", "update", "upgrade", "release", "latest", "docker", "image"],
    },
    {
      id: "server.updateChannel",
      label: "Update channel",
      description:
        "Stable installs releases. Beta also installs betas, which come before a release and may break things; a release newer than the last beta is installed too.",
      keywords: [
        "beta",
        "stable",
        "prerelease",
        "early access",
        "channel",
        "updates",
        "new version",
      ],
    },
    {
      id: "server.autoUpdate",
      label: "Update automatically",
      description:
        "The server checks for a new version every minute and downloads it at once. It installs it as soon as no reply is being written and no sub-agent or background command is running, and waits while someone is using it. The server restarts for a few seconds and everyone reconnects by themselves; a message sent in that moment asks to be sent again in a few seconds.",
      keywords: [
        "automatic",
        "auto update",
        "updates itself",
        "upgrade",
        "new version",
        "download",
        "install",
        "restart",
        "updater",
      ],
    },
    {
      id: "server.update",
      label: "Update server",
      description:
        "Installs the newest version of Velmora on this server now. It restarts, replies being written stop, and everyone reconnects by themselves.",
      keywords: ["update", "upgrade", "docker compose pull", "restart", "updater", "new version"],
    },
    {
      id: "server.signup",
      label: "Sign-up",
      description:
        "Invite only: admins add people or give them invite codes. Open: anyone who can reach this server can create an account, which waits for an admin to approve it.",
      keywords: ["registration", "open sign-up", "invite only", "join", "policy"],
    },
    {
      id: "server.oidc",
      label: "Single sign-on",
      description:
        "Lets people sign in to this server in a browser through an OpenID Connect identity provider, such as Authentik, Keycloak or Google. The desktop app keeps signing in with passwords.",
      keywords: [
        "sso",
        "oidc",
        "openid connect",
        "oauth",
        "authentik",
        "keycloak",
        "authelia",
        "identity provider",
        "idp",
        "login",
      ],
    },
  ]),
  ...rowsOfPage("activity", [
    {
      id: "activity.log",
      label: "Activity log",
      description:
        "Who changed what on this server, newest first: sign-ins and failed sign-ins, accounts, invites, settings, providers, secrets, connectors, plugins, models, limits and server updates. Passwords, keys and other secret values are never recorded.",
      keywords: ["audit", "history", "who", "changes", "security"],
      available: auditLogAvailable,
    },
    {
      id: "activity.retention",
      label: "Keep activity for",
      description: "Events older than this are deleted once a day. Between 7 and 365 days.",
      keywords: ["audit", "days", "delete", "keep"],
      available: auditLogAvailable,
    },
    {
      id: "activity.export",
      label: "Export activity",
      description:
        "Saves the events that match the filters above as a JSON file, or everything recorded when none are set.",
      keywords: ["audit", "download", "json", "save"],
      available: auditLogAvailable,
    },
  ]),
  ...rowsOfPage("developer", [
    {
      id: "developer.inspector",
      label: "Record provider requests",
      description:
        "Lists the requests sent to model providers: address, status, timing and headers with credentials masked. Prompts and replies are never recorded.",
      keywords: ["requests", "debug", "network", "headers", "log"],
    },
    {
      id: "developer.connectorLogs",
      label: "Connector logs",
      keywords: ["mcp", "output", "debug", "stderr"],
    },
    {
      id: "developer.dictationEngine",
      label: "Dictate with Velmora’s speech model on this Mac",
      description:
        "This Mac dictates with its own speech recognition. On, it uses Velmora’s speech model instead: the server’s when connected to one, else this computer’s. This Mac only.",
      keywords: ["speech", "apple", "transcription", "macos"],
      available: hasOwnSpeech,
    },
    {
      id: "developer.reload",
      label: "Reload connectors and extensions",
      description:
        "Reconnects every connector and reads skills, commands, agents and plugins again.",
      keywords: ["restart", "refresh", "mcp", "skills", "plugins"],
    },
  ]),
];
