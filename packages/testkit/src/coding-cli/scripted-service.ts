/** Sends JSON to the scripted server, which also remembers it for the test. */
export function post(service: string, path: string, body: unknown): Promise<Response> {
  return fetch(service + path, {
    method: "POST",
    headers: {
      "content-type": "application/json",
      "x-api-key": "claude-code",
      "anthropic-version": "2023-06-01",
    },
    body: JSON.stringify(body),
  });
}
