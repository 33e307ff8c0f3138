/*
 * Lists and exports audit entries, passing along the retention days.
 */
import type { HandlerFamily } from "../handler-family.ts";

export const auditHandlers: HandlerFamily = ({ audit, settings }) => {
  // Read for each call, not once when the handlers are built.
  const retentionDays = () => settings.effective.audit.retentionDays;
  return {
    "audit.list": ({ cursor, limit, ...filter }) =>
      audit.list(filter, { cursor, limit }, retentionDays()),
    "audit.export": (filter) => audit.export(filter, retentionDays()),
  };
};
