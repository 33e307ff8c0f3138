/*
 * Turns a request's outcome and address into the short texts and badge colours of the inspector.
 */
import type { InspectedRequest } from "@velmora/protocol/usage";
import type { BadgeProps } from "../../../kit/badge.tsx";

type Outcome = Pick<InspectedRequest, "error" | "status">;

/**
 * For example, 204 is a success, 304 and 404 are warnings and 500 is a danger. An error counts
 * before any status.
 */
export function httpStatusTone({ error, status }: Outcome): BadgeProps["tone"] {
  if (error !== null) return "danger";
  if (status === null) return "neutral";
  if (status < 300) return "success";
  return status < 500 ? "warning" : "danger";
}

export const statusText = ({ error, status }: Outcome) =>
  error === null ? String(status ?? "…") : "Failed";

/** "POST api.example.com/v1/messages" */
export function requestTitle({ method, url }: Pick<InspectedRequest, "method" | "url">): string {
  // The query string is left out. An address that can't be parsed is shown whole in place of the
  // path.
  const { host, pathname } = URL.parse(url) ?? { host: "", pathname: url };
  return `${method} ${host}${pathname}`;
}
