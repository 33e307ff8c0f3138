/*
 * Makes one step of dispose fail and checks that it is logged and the later steps still run.
 */
import { expect, onTestFinished, test } from "vitest";
import { dispose } from "./dispose.ts";
import { trialServices } from "./trial-services.ts";

test("what fails to end doesn't keep the rest from ending", async () => {
  const { services, errors, end } = await trialServices();
  onTestFinished(end);
  services.terminals.closeAll = () => Promise.reject(new Error("stuck"));
  await dispose(services);
  expect(errors).toEqual(["ending a part of the backend failed: Error: stuck"]);
  // Closing the database is the last step, so this shows that the whole list was gone through.
  expect(() => services.database.get("SELECT 1")).toThrow("not open");
});
