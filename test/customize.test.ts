/** People extending the assistant: skills and plugins from repositories, and connectors of their own. */
import { startModelServer } from "@velmora/testkit/model-server/model-server";
import { expect, onTestFinished, test } from "vitest";
import { invitePeople } from "./stand/data/people.ts";
import { inBrowser } from "./stand/in-browser.ts";
import { openWindow } from "./stand/open-window.ts";

const { stand, open } = inBrowser();
const patient = { timeout: 120_000 };

/**
 * The front matter gives no name; the skills are listed by the folder that holds them, such as
 * `tidy` for `skills/tidy/SKILL.md`.
 */
const described = (description: string) => `---\ndescription: ${description}\n---\n`;

/**
 * One plugin lies in the repository itself and can be installed; the other comes from npm, and its
 * button is expected to be disabled.
 */
const market = {
  name: "octo-market",
  owner: { name: "Octo" },
  plugins: [
    { name: "writer", description: "Helps with writing", source: "./writer" },
    { name: "other", description: "From elsewhere", source: { source: "npm", package: "other" } },
  ],
};

test("an admin installs skills and plugins, which others only see", patient, async () => {
  const outside = await startModelServer({
    repositories: [
      {
        name: "octo/tools",
        files: {
          "skills/tidy/SKILL.md": described("Tidies up"),
          "skills/brew/SKILL.md": described("Makes coffee"),
        },
      },
      {
        name: "octo/market",
        files: {
          ".claude-plugin/marketplace.json": JSON.stringify(market),
          "writer/.claude-plugin/plugin.json": JSON.stringify({ name: "writer" }),
          "writer/skills/edit/SKILL.md": described("Edits"),
        },
      },
    ],
  });
  onTestFinished(() => outside.close());
  // The backend fetches through the model server's `fetch`, so the repositories named in this test
  // are the ones defined above.
  const here = await stand({ platform: { surface: "web", fetch: outside.fetch } });
  await invitePeople(here.backend, openWindow(here.backend, { token: here.signIn() }));

  // The visit begins at the projects so that there is a page to go back to later.
  const page = await open({ at: here, route: "/projects" });
  await page.getByRole("link", { name: "Customize" }).click();
  const source = page.getByRole("textbox", { name: "Skill repository" });
  // What follows the owner and the repository is taken as a folder within it, and the message
  // names that folder.
  await source.fill("octo/tools/none");
  await source.press("Enter");
  await page.getByText("No SKILL.md found under none.").waitFor();
  await source.fill("octo/tools");
  await source.press("Enter");
  await page.getByText("Installed 2 skills: brew, tidy.").waitFor();
  const skills = page.getByRole("list", { name: "Skills" }).getByRole("listitem");
  await page.getByRole("button", { name: "Uninstall brew" }).click();
  // Without `exact`, the name would also fit "Uninstall tidy", as names match by substring.
  await page.getByRole("button", { name: "Uninstall", exact: true }).click();
  await expect.poll(() => skills.count()).toBe(1);

  await page.getByRole("tab", { name: "Plugins" }).click();
  const repository = page.getByRole("textbox", { name: "Marketplace repository" });
  await repository.fill("octo/market");
  await repository.press("Enter");
  await page.getByRole("button", { name: "Install writer" }).click();
  await page.getByRole("button", { name: "1 skill" }).waitFor();
  expect(await page.getByRole("button", { name: "Install other" }).isDisabled()).toBe(true);
  const isOn = page.getByRole("switch", { name: "Enable writer" });
  // A plugin is on once installed, so this click turns it off, which is the state the other person
  // sees below.
  await isOn.click();
  // A single step back has to leave the page altogether, so changing its tab must not have added
  // an entry to the history.
  await page.goBack();
  await page.getByRole("heading", { name: "Projects" }).waitFor();

  const other = await open({ at: here, person: "alan", route: "/customize?tab=plugins" });
  const plugin = other.getByRole("list", { name: "Installed plugins" });
  // Counting doesn't wait, so the list must have appeared before the absence of switches means
  // anything.
  await plugin.getByText("Off").waitFor();
  expect(await other.getByRole("switch").count()).toBe(0);
  expect(await other.getByRole("textbox", { name: "Marketplace repository" }).count()).toBe(0);
});

test(
  "a connector that couldn’t be lent at first is changed, not added twice",
  patient,
  async () => {
    const here = await stand({ desktop: true, platform: { surface: "web" } });
    const page = await open({ at: here, person: null, route: "/customize?tab=connectors" });
    let refusals = 1;
    await page.route("**/stand/shell", async (route) => {
      const isChange = route.request().postData()?.includes("lending.change");
      // The first change finds 1, is refused and leaves 0; the second finds 0 and goes through.
      // Other requests don't reach the decrement, because `isChange` is tested first, and so can't
      // use up the refusal.
      if (isChange && refusals-- > 0)
        await route.fulfill({ json: { error: "Not on this computer." } });
      else await route.continue();
    });
    await page.getByRole("button", { name: "Add connector" }).click();
    await page.getByRole("button", { name: "Custom" }).click();
    await page.getByRole("textbox", { name: "Name", exact: true }).fill("mine");
    await page.getByRole("button", { name: "stdio" }).click();
    await page.getByRole("textbox", { name: "Command" }).fill("mcp-notes");
    const add = page.getByRole("dialog").getByRole("button", { name: "Add connector" });
    await add.click();
    await page.getByText("Not on this computer.").waitFor();
    // The dialog stays open with its fields filled, so the same button tries again.
    await add.click();
    await page.getByText("Added mine as your own connector: it runs on this computer.").waitFor();
    const rows = page.getByRole("table", { name: "Your connectors" }).getByRole("row");
    // The header counts as a row, so 2 means one connector; had the second attempt added another,
    // there would be 3.
    await expect.poll(() => rows.count()).toBe(2);
  },
);
