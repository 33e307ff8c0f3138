const extensions =
  "ts|tsx|js|jsx|mjs|cjs|json|jsonc|md|mdx|txt|css|scss|htm|html|py|go|rs|rb|java|kt|swift|c|h|cc|cpp|" +
  "hpp|cs|php|sh|zsh|yml|yaml|toml|ini|lock|sql|vue|svelte|xml|svg|png|jpg|jpeg|gif|webp|env|" +
  "gitignore|dockerignore|mod|sum|gradle|tf|proto|graphql|csv";
const insideFolder = /[\w-]\/[\w.@-]/;
const withExtension = new RegExp(`\\.(?:${extensions})$`, "i");

/** Whether inline code names a file or folder, so that a click can open it. */
export const looksLikePath = (text: string): boolean =>
  text.length <= 300 &&
  /^[\w@~./-]+$/.test(text) &&
  !text.includes("//") &&
  !/^\.+$/.test(text) &&
  (insideFolder.test(text) || withExtension.test(text));
