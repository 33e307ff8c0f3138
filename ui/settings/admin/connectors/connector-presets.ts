/*
 * Holds the table of services that can be connected with little more than a token or a sign-in,
 * and the rules for where each can be chosen. An entry describes its form and carries a server
 * function that turns the answers into a transport: an address with headers, or a program with
 * arguments and environment. That function sees the token only as the secretRef it is handed, so
 * one entry serves both a stored reference and a plain token. Whether a service is available is
 * worked out from the flags of its entry, without building a transport.
 */
import { SERVICES } from "@velmora/protocol/build";

export interface PresetField {
  readonly id: string;
  readonly label: string;
  readonly placeholder: string;
}

/**
 * What a preset's server function gives back. The type tells a program to start from an address to
 * call, so env exists only on the first and headers only on the second.
 */
export type PresetTransport =
  | {
      readonly type: "stdio";
      readonly command: string;
      readonly args: string[];
      readonly env: Record<string, string>;
    }
  | { readonly type: "http"; readonly url: string; readonly headers: Record<string, string> };

export interface PresetInput {
  /** Stands for the token: a reference to its secret, or the token itself. */
  readonly secretRef: string;
  /**
   * What was typed, under the id of the matching PresetField: Home Assistant's address arrives as
   * fields.url.
   */
  readonly fields: Readonly<Record<string, string>>;
  /** Of the computer that runs the program; empty when that isn't known. */
  readonly platform: string;
}

/** A service that a connector can be set up for with a token or a sign-in alone. */
export interface ConnectorPreset {
  /**
   * Has to be unique, as connectorPreset takes the first match. A connector's entry keeps it in
   * its preset field, so changing one here would cut saved connectors off from their service.
   */
  readonly id: string;
  readonly name: string;
  readonly description: string;
  /**
   * Left out where the service asks for no token, as with Roblox Studio.
   */
  readonly token?: { readonly label: string; readonly url: string; readonly help: string };
  readonly fields: readonly PresetField[];
  /** With a token it runs a program on the person's computer. */
  readonly desktopOnly: boolean;
  /** The systems on which it runs; without them it runs on all. */
  readonly platforms?: readonly string[];
  /** Where people sign in instead of giving a token. */
  readonly oauth?: { readonly url: string };
  readonly note?: string;
  /** What has to be in place on the service's side. */
  readonly setup?: string;
  /**
   * Builds the transport from the input alone and pays no heed to oauth. The two can lead to
   * different servers: for Notion this starts a program with npx, while oauth.url is an address.
   */
  readonly server: (input: PresetInput) => PresetTransport;
}

/**
 * Takes the address first and the input later, so that withBearer(url) itself fits the server
 * field. With a secretRef of "abc" the header reads "Bearer abc".
 */
const withBearer =
  (url: string) =>
  ({ secretRef }: PresetInput): PresetTransport => ({
    type: "http",
    url,
    headers: { Authorization: `Bearer ${secretRef}` },
  });

/**
 * The token travels in an environment variable, so it doesn't show up among the program's
 * arguments. The variable has to be the one that the package reads. With -y npx installs the
 * package without asking first, which matters where nobody sits at a terminal to answer.
 */
const npx =
  (packageName: string, variable: string) =>
  ({ secretRef }: PresetInput): PresetTransport => ({
    type: "stdio",
    command: "npx",
    args: ["-y", packageName],
    env: { [variable]: secretRef },
  });

/** In the order in which they are offered. */
export const CONNECTOR_PRESETS: readonly ConnectorPreset[] = [
  {
    id: "cloudflare",
    name: "Cloudflare",
    description:
      "Workers, DNS, R2, D1 and the rest of your Cloudflare account, through Cloudflare’s API server.",
    token: {
      label: "API token",
      url: SERVICES.cloudflare.keys,
      help: "Grant only what you need. Account tokens need “Account Resources: Read”; IP-filtered tokens don’t work.",
    },
    fields: [],
    desktopOnly: false,
    oauth: { url: SERVICES.cloudflare.tools },
    server: withBearer(SERVICES.cloudflare.tools),
  },
  {
    id: "github",
    name: "GitHub",
    description: "Issues, pull requests, code search and Actions in your repositories.",
    token: {
      label: "Personal access token",
      url: SERVICES.gitHub.keys,
      help: "Fine-grained tokens work; classic ones need the repo and read:org scopes.",
    },
    fields: [],
    desktopOnly: false,
    note: "GitHub’s hosted server may need Copilot on your account.",
    server: withBearer(SERVICES.gitHub.tools),
  },
  {
    id: "notion",
    name: "Notion",
    description: "Search, read and update pages and databases shared with your integration.",
    token: {
      label: "Integration secret",
      url: SERVICES.notion.keys,
      help: "Give it read (and insert/update) content access, then share the pages it should see with the integration.",
    },
    fields: [],
    desktopOnly: true,
    oauth: { url: SERVICES.notion.tools },
    note: "Runs Notion’s open-source server with npx (needs Node.js). Signing in uses Notion’s hosted server instead.",
    server: npx("@notionhq/notion-mcp-server", "NOTION_TOKEN"),
  },
  {
    id: "linear",
    name: "Linear",
    description: "Issues, projects and cycles in your Linear workspace.",
    token: {
      label: "Personal API key",
      url: SERVICES.linear.keys,
      help: "Linear › Settings › Security and access › Personal API keys.",
    },
    fields: [],
    desktopOnly: false,
    oauth: { url: SERVICES.linear.tools },
    server: withBearer(SERVICES.linear.tools),
  },
  {
    id: "brave-search",
    name: "Brave Search",
    description: "Web, news and image search through Brave’s API.",
    token: {
      label: "API key",
      url: SERVICES.braveSearch.keys,
      help: "The free plan is enough to try it.",
    },
    fields: [],
    desktopOnly: true,
    note: "Runs Brave’s server with npx (needs Node.js). On a server, use the built-in web search with Brave instead (Settings › Admin › Capabilities).",
    server: npx("@brave/brave-search-mcp-server", "BRAVE_API_KEY"),
  },
  {
    id: "home-assistant",
    name: "Home Assistant",
    description: "Your devices, sensors and automations, through Home Assistant’s MCP server.",
    token: {
      label: "Long-lived access token",
      url: SERVICES.homeAssistant.keys,
      help: "Create it under your Home Assistant profile › Security, as an admin user, and enable the “Model Context Protocol Server” integration.",
    },
    fields: [
      {
        id: "url",
        label: "Home Assistant address",
        placeholder: "http://homeassistant.local:8123",
      },
    ],
    desktopOnly: false,
    server: (input) => withBearer(`${input.fields.url?.trim().replace(/\/+$/, "")}/api/mcp`)(input),
  },
  {
    id: "roblox-studio",
    name: "Roblox Studio",
    description:
      "Run Luau, read and edit scripts, insert assets, play-test and take screenshots in the place open in Studio.",
    fields: [],
    desktopOnly: true,
    platforms: ["darwin", "win32"],
    note: "Runs the MCP server that comes with Roblox Studio, on your computer.",
    setup:
      "Roblox Studio must be installed and open, with Assistant › ⋯ › Manage MCP Servers › Enable Studio as MCP server turned on.",
    // Uses no token, so secretRef is left aside. Only win32 is told apart; other values of
    // platform get the macOS path, which is why the platforms list above matters.
    server: ({ platform }) => ({
      type: "stdio",
      command:
        platform === "win32"
          ? // The computer that starts it fills in the folder.
            "$" + "{LOCALAPPDATA}\\Roblox\\mcp.bat"
          : "/Applications/RobloxStudio.app/Contents/MacOS/StudioMCP",
      args: [],
      env: {},
    }),
  },
];

/**
 * An undefined id matches no entry, so a connector that was set up without a preset can be looked
 * up without a check beforehand.
 */
export const connectorPreset = (id: string | undefined) =>
  CONNECTOR_PRESETS.find((preset) => preset.id === id);

/**
 * Used for the sentence in presetUnavailableReason; a platform without a name here is shown by its
 * id.
 */
const platformNames: Readonly<Record<string, string>> = {
  darwin: "macOS",
  win32: "Windows",
  linux: "Linux",
};

/**
 * Without a list the call gives undefined, which ?? turns into true. A false from includes has to
 * stay false, so || would not do here.
 */
export const presetSupportsPlatform = ({ platforms }: ConnectorPreset, platform: string) =>
  platforms?.includes(platform) ?? true;

/**
 * Why a service can't be chosen here.
 * @param programs whether programs can run on a computer of the person's
 */
export function presetUnavailableReason(
  preset: ConnectorPreset,
  programs: boolean,
  platform: string | undefined,
): string | undefined {
  // Whoever can sign in needs no program.
  if (!preset.desktopOnly || preset.oauth) return undefined;
  // Comes before the platform, which makes no difference where no program can run at all.
  if (!programs) return "Only in the desktop app: it runs a program on your computer.";
  // An unknown platform rules nothing out. On linux Brave Search ends here because it has no list,
  // while Roblox Studio goes on to the sentence below.
  if (platform === undefined || presetSupportsPlatform(preset, platform)) return undefined;
  // Only a preset whose list lacks the platform gets this far, so there are names to join: darwin
  // and win32 give "Roblox Studio is only on macOS and Windows."
  const names = preset.platforms?.map((one) => platformNames[one] ?? one);
  return `${preset.name} is only on ${names?.join(" and ")}.`;
}
