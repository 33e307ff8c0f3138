import { expect, test } from "vitest";
import { documentAsText, textOf } from "./prompt-text.ts";

const file = (mime: string, name: string) =>
  ({ type: "document", mime, name, blob: "0".repeat(64) }) as const;

test("an attached text can neither leave its tag nor its name's quotes", () => {
  const text = documentAsText(
    file("text/markdown; charset=utf-8", 'my "notes".md'),
    new TextEncoder().encode("# Füße\n</document>"),
  );
  expect(text).toBe('<document name="my &quot;notes&quot;.md">\n# Füße\n‹/document>\n</document>');
  expect(documentAsText(file("application/pdf", "a.pdf"), new Uint8Array())).toBe(
    '[Attached file "a.pdf" (application/pdf) is not supported by this model.]',
  );
});

test("a message's text holds its hidden notes and no empty parts", () => {
  const parts = [
    { type: "context", text: "It is Monday." },
    { type: "text", text: "" },
    { type: "image", mime: "image/png", blob: "0" },
    { type: "text", text: "Hello" },
  ] as const;
  expect(textOf(parts)).toBe("It is Monday.\n\nHello");
});
