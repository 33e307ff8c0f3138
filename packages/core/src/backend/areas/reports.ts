import type { Area } from "../area.ts";
import { reportHandlers } from "../handlers/reports.ts";

/** Problem reports and feature requests that people send to Velmora's makers. */
export const reports: Area = {
  handlers: [reportHandlers],
  // Each report is made and sent when it is asked for; nothing is kept between them.
  build: () => ({}),
};
