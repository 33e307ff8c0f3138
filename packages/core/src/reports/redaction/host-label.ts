/** What a report may say about where an address leads. */
import { isIP } from "node:net";
import { OWN_PAGES } from "@velmora/protocol/build";

/** Whoever uses these services tells nothing about themselves by their names. */
const PUBLIC_HOSTS = [
  ...["openai.com", "chatgpt.com", "anthropic.com", "mistral.ai", "openrouter.ai", "groq.com"],
  ...["googleapis.com", "deepseek.com", "x.ai", "together.ai", "together.xyz", "fireworks.ai"],
  ...["perplexity.ai", "cerebras.ai", "githubcopilot.com", "github.com", "replicate.com"],
  ...["fal.ai", "fal.run", "stability.ai", "elevenlabs.io", "bfl.ai", "ideogram.ai", "nvidia.com"],
  ...["cohere.ai", "cohere.com", "novita.ai", "hyperbolic.xyz", "deepinfra.com", "ollama.com"],
  ...["huggingface.co", "azure.com", "amazonaws.com", "bigmodel.cn", "moonshot.ai", "minimax.io"],
  new URL(OWN_PAGES.site).hostname,
];

const PRIVATE_ADDRESS =
  /^(?:10\.|192\.168\.|172\.(?:1[6-9]|2\d|3[01])\.|100\.(?:6[4-9]|[7-9]\d|1[01]\d|12[0-7])\.|169\.254\.|f[cd]|fe[89ab])/;
const PRIVATE_NAME = /^[^.]*$|\.(?:local|lan|home|internal|home\.arpa|ts\.net|corp|intranet)$/;

export function hostLabel(address: string): string {
  const url = URL.parse(address);
  if (!url) return "invalid address";
  const host = url.hostname.replace(/^\[(.*)\]$/, "$1").toLowerCase();
  const port = url.port && `:${url.port}`;
  const version = isIP(host);
  const isLoopback = version === 4 ? host === "0.0.0.0" || host.startsWith("127.") : host === "::1";
  if (isLoopback || host === "localhost" || host.endsWith(".localhost")) return `localhost${port}`;
  if (host === "host.docker.internal") return host + port;
  if (version !== 0) return PRIVATE_ADDRESS.test(host) ? "private network" : "other host";
  if (PRIVATE_NAME.test(host)) return "private network";
  const isPublic = PUBLIC_HOSTS.some((known) => host === known || host.endsWith(`.${known}`));
  return isPublic ? host : "other host";
}

/** Such as "http://localhost:11434" or "https://private network". */
export function addressLabel(address: string): string {
  const url = URL.parse(address);
  return url ? `${url.protocol}//${hostLabel(address)}` : "<address>";
}
