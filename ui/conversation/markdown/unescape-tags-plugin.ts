import { unescapeTags } from "@velmora/protocol/tags";

interface Node {
  readonly type: string;
  value?: string;
  readonly children?: readonly Node[];
}

/** Gives markup that models quote its own signs back; raw HTML stays as it was written. */
export const unescapeTagsPlugin = () => (tree: Node) => unescapeBelow(tree);

function unescapeBelow(node: Node): void {
  if (node.value !== undefined && node.type !== "html") node.value = unescapeTags(node.value);
  for (const child of node.children ?? []) unescapeBelow(child);
}
