import type { SearchInput } from "../agent/tool-services.ts";

type Topic = NonNullable<SearchInput["topic"]>;

/** Whole words and phrases, in any case. */
const phrases = (...lines: readonly string[]) =>
  new RegExp(`\\b(?:${lines.join(", ").replaceAll(", ", "|")})\\b`, "gi");

const NEWS_STRONG = phrases(
  "news, breaking, headlines?, today, tonight, yesterday, this week, this weekend, this morning",
  "this month, last week, last weekend, last night, last month, who won, recap, announce, announced",
  "announces, announcement, unveil, unveils, unveiled, unveiling, keynote, rumou?rs?, leak, leaks",
  "leaked, earnings, just released, just launched, just announced, just dropped, press release",
  "live ?stream, live ?blog, results? of the, what happened",
);
const NEWS_WEAK = phrases(
  "latest, event, winners?, standings, launch, launches, launched, release, releases, released",
  "reveal, reveals, revealed, election, lawsuit, ruling, verdict, outage, acquire, acquires",
  "acquisition, merger, layoffs?, strike, protest, scandal, summit, trailer, finale, ceasefire",
  "sanctions?, recall, investigation, update on, new",
);
const DEV_ERROR = phrases(
  "errors?, exception, traceback, stack ?trace, segfault, segmentation fault, panic, panics, panicked",
  "null ?pointer, deprecat\\w*, unhandled, (?:compile|compiler|compilation) (?:error|fail\\w*), linker",
  "syntax error, undefined reference, undefined symbol, undefined is not, cannot find module",
  "not a function, command not found, permission denied, exit code",
);
const DEV_TECH = phrases(
  "npm, pnpm, yarn, pip, pip3, pipx, cargo, crates?, rubygems, composer, maven, gradle, docker",
  "dockerfile, compose, kubernetes, k8s, helm, terraform, ansible, github, gitlab, git rebase",
  "git merge, git stash, git bisect, git submodule, git cherry-pick, api, sdk, cli, regex, sql",
  "graphql, json, yaml, toml, typescript, javascript, python, rust, golang, java, kotlin, swiftui",
  "php, ruby, rails, django, flask, fastapi, react, vue, svelte, angular, next\\.?js, nuxt",
  "node\\.?js, deno, bun, vite, webpack, eslint, tailwind, css, html, linux, ubuntu, debian, bash",
  "zsh, powershell, systemd, nginx, caddy, postgres, postgresql, mysql, sqlite, redis, mongodb",
  "kafka, ssl, tls, cors, jwt, oauth, ssh, websocket, tcp, dns, llvm, gcc, wasm, webassembly, cuda",
  "pytorch, tensorflow, llm, ollama, llama\\.cpp, electron, hono, vitest, playwright",
);
/** Names that end with no letter, so that no word ends behind them. */
const DEV_SIGNS = /\bc(?:\+\+|#)/gi;

/** What code looks like in a query. */
const DEV_SHAPES = [
  /\w::\w/,
  /\b[a-z]{3,}[A-Z]\w+\b/,
  /\w\(\)/,
  /(?:^|\s)--?[a-z][\w-]{2,}/,
  /\.(?:tsx?|jsx?|py|rs|go|java|kt|rb|php|cpp|ya?ml|toml|json|sh)\b/,
  /`[^`]+`/,
];

const ORDINARY = phrases(
  "weather, forecast, temperature, time in, time zone, convert, conversion, define, definition",
  "meaning of, translate, translation, exchange rate, stock price, opening hours, near me, recipe",
  "directions to",
);

/** What a query is about, by its words alone. */
export function detectTopic(query: string, now: number): Topic {
  const { news, dev, ordinary } = scores(query, now);
  if (ordinary) return "general";
  if (news >= 2 && news > dev) return "news";
  return dev >= 1 ? "dev" : "general";
}

/** Whether a general query may also ask for something that happened lately. */
export function leansNews(query: string, now: number): boolean {
  const { news, dev, ordinary } = scores(query, now);
  return !ordinary && news === 1 && dev === 0;
}

function scores(query: string, now: number) {
  const thisYear = new Date(now).getFullYear();
  const years = query.match(/\b20\d\d\b/g) ?? [];
  const isRecent = years.some((year) => Math.abs(Number(year) - thisYear) <= 1);
  const looksLikeCode = DEV_SHAPES.some((shape) => shape.test(query));
  const tech = distinct(DEV_TECH, query) + distinct(DEV_SIGNS, query);
  return {
    news: 2 * distinct(NEWS_STRONG, query) + distinct(NEWS_WEAK, query) + Number(isRecent),
    dev: 2 * distinct(DEV_ERROR, query) + tech + Number(looksLikeCode),
    ordinary: distinct(ORDINARY, query) > 0,
  };
}

const distinct = (list: RegExp, text: string) => new Set(text.toLowerCase().match(list) ?? []).size;
