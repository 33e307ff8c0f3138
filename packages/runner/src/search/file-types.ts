import { extname } from "node:path";

/** The short names by which a search can be limited to files of one type. */
const endings = new Map(
  Object.entries({
    c: "c h",
    clojure: "clj cljc cljs edn",
    config: "cfg conf config ini",
    cpp: "C cc cpp cxx h H hh hpp hxx inl",
    cs: "cs",
    css: "css scss",
    csv: "csv",
    dart: "dart",
    diff: "diff patch",
    elixir: "eex ex exs heex",
    erlang: "erl hrl",
    go: "go",
    graphql: "graphql graphqls",
    groovy: "gradle groovy",
    haskell: "hs lhs",
    html: "ejs htm html",
    java: "java jsp",
    js: "cjs js jsx mjs vue",
    json: "json jsonl",
    jsonl: "jsonl",
    jupyter: "ipynb",
    kotlin: "kt kts",
    less: "less",
    log: "log",
    lua: "lua",
    markdown: "markdown md mdown mdx mkd mkdn",
    md: "markdown md mdown mdx mkd mkdn",
    objc: "h m mm",
    ocaml: "ml mli",
    perl: "PL perl ph pl plh plx pm t",
    php: "php php3 php4 php5 phtml",
    protobuf: "proto",
    ps: "ps1 psd1 psm1",
    py: "py pyi",
    python: "py pyi",
    r: "R Rmd r",
    ruby: "gemspec rb rbw",
    rust: "rs",
    sass: "sass scss",
    scala: "sbt scala",
    sh: "bash csh ksh sh tcsh zsh",
    sql: "psql sql",
    svelte: "svelte",
    svg: "svg",
    swift: "swift",
    tex: "bib cls ltx sty tex",
    tf: "tf tfvars",
    toml: "toml",
    ts: "cts mts ts tsx",
    txt: "txt",
    vue: "vue",
    xml: "dtd rng xml xsd xsl xslt",
    yaml: "yaml yml",
    zig: "zig",
  }),
);

/** Files that have a type by their whole name. */
const names = new Map(
  Object.entries({
    docker: ["Dockerfile", "Containerfile"],
    make: ["Makefile", "makefile", "GNUmakefile"],
    ruby: ["Gemfile", "Rakefile"],
    toml: ["Cargo.lock"],
  }),
);

/** Whether a file's name is of the type, or null when there is no such type. */
export function fileType(type: string): ((name: string) => boolean) | null {
  if (!endings.has(type) && !names.has(type)) return null;
  const ofType = new Set(endings.get(type)?.split(" "));
  const whole = new Set(names.get(type));
  return (name) => whole.has(name) || ofType.has(extname(name).slice(1));
}
