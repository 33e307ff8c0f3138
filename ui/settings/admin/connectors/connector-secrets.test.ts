/*
 * Sends header pairs through the connector form together with a ConnectorSecrets and looks at both
 * halves of the result: the headers meant for the settings and the values held back for the secret
 * store. The first test is about which values are taken out and how they are split, the second
 * about ids that would collide or grow too long.
 */
import { expect, test } from "vitest";
import { connectorEntryFromForm, emptyConnectorForm } from "./connector-form.ts";
import { ConnectorSecrets, referenceTo } from "./connector-secrets.ts";

const entry = (
  name: string,
  pairs: Record<string, string>,
  usedElsewhere: readonly string[] = [],
) => {
  const secrets = new ConnectorSecrets(name, usedElsewhere);
  const list = Object.entries(pairs).map(([pair, value]) => ({ name: pair, value }));
  const url = " https://example.com/mcp ";
  const values = { ...emptyConnectorForm, name, url, pairs: list };
  const { headers } = connectorEntryFromForm(values, secrets);
  return { headers, stored: secrets.inputs };
};

test("credentials leave the settings, and the word before a token stays readable", () => {
  const { headers, stored } = entry("GitHub", {
    Authorization: "Bearer ghp_1234",
    OPENAI_API_KEY: " sk-1 ",
    "X-Auth": "$" + "{HOME_TOKEN}",
    Accept: "text/plain",
    "": "",
  });
  // Accept holds no credential and X-Auth only names a variable, so both stay as they were typed.
  expect(headers).toEqual({
    Authorization: `Bearer ${referenceTo("mcp-github-authorization")}`,
    OPENAI_API_KEY: referenceTo("mcp-github-openai-api-key"),
    "X-Auth": "$" + "{HOME_TOKEN}",
    Accept: "text/plain",
  });
  expect(stored).toEqual([
    {
      id: "mcp-github-authorization",
      label: "Authorization for GitHub",
      kind: "token",
      value: "ghp_1234",
    },
    {
      id: "mcp-github-openai-api-key",
      label: "OPENAI_API_KEY for GitHub",
      kind: "api_key",
      value: "sk-1",
    },
  ]);
});

test("no two values share a secret: not with other settings, nor within one connector", () => {
  const other = entry("github", { Authorization: "Bearer new" }, ["mcp-github-authorization"]);
  expect(other.headers).toEqual({
    Authorization: `Bearer ${referenceTo("mcp-github-authorization-2")}`,
  });

  const kept = referenceTo("mcp-docs-api-key");
  // All three names lead to the id mcp-docs-api-key. The last pair already refers to it, and that
  // counts before the new values get their ids, so these move on to -2 and -3 although they come
  // first.
  const { headers } = entry("docs", { "Api-Key": "one", api_key: "two", "API.KEY": kept });
  expect(headers).toEqual({
    "Api-Key": referenceTo("mcp-docs-api-key-2"),
    api_key: referenceTo("mcp-docs-api-key-3"),
    "API.KEY": kept,
  });

  const long = "a".repeat(64);
  const [cut] = entry(long, { token: "x" }, [`mcp-${"a".repeat(60)}`]).stored;
  // An id has at most 64 characters, and "mcp-" with 60 letters already fills them, which cuts off
  // the header's name. As that id is taken, two letters give way to the suffix: 4 + 58 + 2 = 64.
  expect(cut?.id).toBe(`mcp-${"a".repeat(58)}-2`);
});
