/**
 * What a build is set to: our own addresses, the updater's key, and where outside services are.
 * Whoever publishes a build sets them here and nowhere else. Our own addresses stand under
 * `.example`, which nobody can own, so a build that leaves them sends no report to a stranger.
 */
const SITE_URL = "https://velmora.example";
const REPOSITORY_URL = `${SITE_URL}/source`;

/** Our own pages and services. */
export const OWN_PAGES = {
  site: SITE_URL,
  /** Page paths such as `/getting-started/` are appended. */
  docs: "https://docs.velmora.example",
  repository: REPOSITORY_URL,
  releases: `${REPOSITORY_URL}/releases`,
  changelog: `${REPOSITORY_URL}/blob/main/CHANGELOG.md`,
  /** Where the browser extension is offered. */
  chromeExtension: `${SITE_URL}/chrome`,
  firefoxAddOn: `${SITE_URL}/firefox`,
} as const;

export const AUTHOR = { name: "The Velmora authors", url: SITE_URL, since: 2025 } as const;

/** The page that an invite link opens. */
export const INVITE_BASE = `${SITE_URL}/join`;

/** Replaced by VELMORA_COOP_RELAY. */
export const DEFAULT_COOP_RELAY = "https://relay.velmora.example";

/** Where problem reports go; replaced by VELMORA_REPORTS_URL. */
export const REPORTS_URL = "https://reports.velmora.example";

/** Where newer versions are looked for; replaced by VELMORA_UPDATE_FEED. */
export const UPDATE_FEED_URL = "https://updates.velmora.example";

/** The image of a server in a container; its updater's has the same name and "-updater". */
export const SERVER_IMAGE = "images.velmora.example/velmora";

/**
 * The publisher's raw Ed25519 public key in base64 (44 characters). While it is empty no update
 * file counts as signed, so the desktop app installs none.
 */
export const UPDATE_PUBLIC_KEY = "";

/**
 * The browser extension, by whose ids browsers let it talk to the desktop app. A Chromium browser
 * gives an id of its own to the extension from its store and to one that is loaded from a folder.
 * Until an extension is published these are nobody's.
 */
export const BROWSER_EXTENSION = {
  chromiumIds: ["okgblhdjoadbpbnffklppobcacpkknjm", "cbneihcgojeeniomfoldchfofbajinlp"],
  firefoxId: "browser@velmora.example",
} as const;

/**
 * By what the downloads of the built-in dictation are checked, and where its model is: `modelUrl`
 * ends in "/" and names a fixed revision. The model's files are known by what `sha256sum` prints,
 * the runtime's packages by `npm view sherpa-onnx-darwin-x64@2.0.1 dist.integrity`. What can't be
 * checked is never run: while one of a computer's entries is empty, it has no built-in dictation.
 */
export const SPEECH_DOWNLOADS_KNOWN_BY = {
  modelUrl:
    "https://huggingface.co/csukuangfj2/sherpa-onnx-nemotron-3.5-asr-streaming-0.6b-560ms-int8-2026-06-11/resolve/ab43d895f5985b1bbab8b6eac8607fcdc05343f3/",
  modelFiles: {
    "encoder.int8.onnx": "012e9321373af99021415e0b0eb3ec827b4be3153be6f30d9b448fe65e896e68",
    "decoder.int8.onnx": "19f9c98fc6d0a2c33a65a43b36fdb2e914c26c0aa9764be3aebc502a1e982fb0",
    "joiner.int8.onnx": "4101c7c679a0bc30483794b27a059e34e79232aa2068d78d51231a22c8b0d7ce",
    "tokens.txt": "729cc103155bafa785f9cd45746cd41cabe97eab7182fc04d594129587958f8a",
  },
  runtimes: {
    "darwin-arm64":
      "sha512-agXmbbwiVPUSMViMhWhYAt59iG21ui7x6HxQFU35XzHOfQe9x6Pg9V160Pzak/66x0ePMjixsLUtMaaUrLfCwQ==",
    "darwin-x64": "",
    "linux-arm64":
      "sha512-5CJvLjFYIg23oELCsT7l07fMLT3PdquZ3tqh7KZK3Pzi+c2YiPKRe1DDUxoNdtCaw3ZiS4aQSQPBblB9JStuDA==",
    "linux-x64":
      "sha512-w5mRRrIvPvcNWac7rQ8AN/t/cwElPGoRpH+ceCRBV7XfjCIQ9Rcr3Ig/kXcJLNOxgK4bGmef+Y47lIWiesDODw==",
    "win-arm64": "",
    "win-x64": "",
  },
} as const;

/**
 * By these names sign-in services know the program that asks for access. They are public, but only
 * their owners can tell whether they still hold: check each with a real sign-in before publishing.
 */
export const SIGN_IN_CLIENTS = {
  /** OpenAI's own command-line tool, whose sign-in the ChatGPT plans need. */
  codex: "app_EMoamEEZ73f0CkXaXp7hrann",
  /** Copilot's editor plug-ins, the only ones for which GitHub gives out Copilot tokens. */
  copilot: "Iv1.b507a08c87ecfe98",
} as const;

/**
 * Outside services: `api` is the base address of requests, without the version that a client adds
 * itself, `keys` the page where people get an API key, and `tools` the service's MCP server.
 */
export const SERVICES = {
  anthropic: { api: "https://api.anthropic.com" },
  azureOpenAi: { api: "https://YOUR-RESOURCE.openai.azure.com" },
  bedrock: { api: "https://bedrock-runtime.us-west-2.amazonaws.com" },
  blackForestLabs: { api: "https://api.bfl.ai", keys: "https://dashboard.bfl.ai" },
  braveSearch: {
    api: "https://api.search.brave.com",
    keys: "https://api-dashboard.search.brave.com/app/keys",
  },
  cartesia: { api: "https://api.cartesia.ai", keys: "https://play.cartesia.ai/keys" },
  chatGpt: { api: "https://chatgpt.com/backend-api/codex" },
  cloudflare: {
    tools: "https://mcp.cloudflare.com/mcp",
    keys: "https://dash.cloudflare.com/profile/api-tokens",
  },
  copilot: { api: "https://api.githubcopilot.com" },
  /** Empty until its addresses are known, so an admin types the address; as `typeSafe`. */
  decisionModels: { api: "", keys: "" },
  deepgram: { api: "https://api.deepgram.com", keys: "https://console.deepgram.com" },
  elevenLabs: {
    api: "https://api.elevenlabs.io",
    keys: "https://elevenlabs.io/app/settings/api-keys",
  },
  fal: { api: "https://queue.fal.run", keys: "https://fal.ai/dashboard/keys" },
  fishAudio: { api: "https://api.fish.audio", keys: "https://fish.audio/app/api-keys" },
  gemini: {
    api: "https://generativelanguage.googleapis.com",
    keys: "https://aistudio.google.com/apikey",
  },
  gitHub: {
    api: "https://api.github.com",
    site: "https://github.com",
    archives: "https://codeload.github.com",
    tools: "https://api.githubcopilot.com/mcp/",
    keys: "https://github.com/settings/personal-access-tokens/new",
  },
  groq: { api: "https://api.groq.com/openai", keys: "https://console.groq.com/keys" },
  /** Its servers stand in people's homes; the page leads to each person's own. */
  homeAssistant: { keys: "https://my.home-assistant.io/redirect/profile/" },
  huggingFace: {
    api: "https://router.huggingface.co",
    keys: "https://huggingface.co/settings/tokens",
  },
  ideogram: { api: "https://api.ideogram.ai", keys: "https://ideogram.ai/manage-api" },
  linear: {
    tools: "https://mcp.linear.app/mcp",
    keys: "https://linear.app/settings/account/security",
  },
  miniMax: {
    api: "https://api.minimax.io",
    keys: "https://platform.minimax.io/user-center/basic-information/interface-key",
  },
  mistral: {
    api: "https://api.mistral.ai",
    /** Answers from within the EU only. */
    euApi: "https://api.eu.mistral.ai",
    keys: "https://console.mistral.ai/api-keys",
    vibeKeys: "https://chat.mistral.ai/code/extensions",
  },
  notion: {
    tools: "https://mcp.notion.com/mcp",
    keys: "https://www.notion.so/profile/integrations",
  },
  npm: { api: "https://registry.npmjs.org" },
  openAi: {
    api: "https://api.openai.com",
    keys: "https://platform.openai.com/api-keys",
    signIn: "https://auth.openai.com",
  },
  openCode: { api: "https://opencode.ai/inference/openai/v1", keys: "https://opencode.ai/" },
  openRouter: {
    api: "https://openrouter.ai/api",
    keys: "https://openrouter.ai/keys",
    signIn: "https://openrouter.ai/auth",
  },
  recraft: {
    api: "https://external.api.recraft.ai",
    keys: "https://www.recraft.ai/profile/api",
  },
  replicate: {
    api: "https://api.replicate.com",
    keys: "https://replicate.com/account/api-tokens",
  },
  requesty: { api: "https://router.requesty.ai" },
  stability: {
    api: "https://api.stability.ai",
    keys: "https://platform.stability.ai/account/keys",
  },
  tavily: { api: "https://api.tavily.com" },
  together: {
    api: "https://api.together.xyz",
    keys: "https://api.together.ai/settings/api-keys",
  },
  typeSafe: { api: "", keys: "" },
  vertexAi: { api: "https://aiplatform.googleapis.com" },
  xAi: { api: "https://api.x.ai", keys: "https://console.x.ai" },
} as const;

/** The pages, feeds and APIs of the search engines that answer without a key. */
export const SEARCH_ENGINES = {
  duckduckgo: "https://html.duckduckgo.com/html/",
  "duckduckgo-lite": "https://lite.duckduckgo.com/lite/",
  brave: "https://search.brave.com/search",
  bing: "https://www.bing.com/search",
  "bing-news": "https://www.bing.com/news/search",
  "google-news": "https://news.google.com/rss/search",
  "stack-exchange": "https://api.stackexchange.com/2.3/search/excerpts",
  "hacker-news": "https://hn.algolia.com/api/v1/search",
  github: "https://api.github.com/search/repositories",
  wikipedia: "https://en.wikipedia.org/w/api.php",
} as const;
