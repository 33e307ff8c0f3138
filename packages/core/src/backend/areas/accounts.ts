/*
 * Builds what the backend keeps about people: accounts, sign-ups, the ways to sign in, preferences
 * and the audit log. The log comes first, because its `record` goes into the accounts and the
 * sign-ups. The one AccountService comes next and is shared by the admin, sign-up, terminal,
 * passkey and OIDC services. Database, settings and secrets are taken at once, so whatever brings
 * them has to be built before this area.
 */
import { join } from "node:path";
import { AccountAdmin } from "../../accounts/account-admin.ts";
import { AccountService } from "../../accounts/account-service.ts";
import { DeviceRepo } from "../../accounts/device-repo.ts";
import { Oidc } from "../../accounts/oidc.ts";
import { Passkeys } from "../../accounts/passkeys.ts";
import { PrefsRepo } from "../../accounts/prefs-repo.ts";
import { ScreenLock } from "../../accounts/screen-lock.ts";
import { SignUps } from "../../accounts/sign-ups.ts";
import { TerminalSignIns } from "../../accounts/terminal-sign-ins.ts";
import { AuditLog } from "../../audit/audit-log.ts";
import type { Area } from "../area.ts";
import { isLocal } from "../backend-platform.ts";
import { accountHandlers } from "../handlers/account.ts";
import { auditHandlers } from "../handlers/audit.ts";
import { inviteHandlers } from "../handlers/invites.ts";
import { lockHandlers } from "../handlers/lock.ts";
import { oidcHandlers } from "../handlers/oidc.ts";
import { prefsHandlers } from "../handlers/prefs.ts";
import { userHandlers } from "../handlers/users.ts";
import type { Services } from "../services.ts";

export interface AccountServices {
  readonly audit: AuditLog;
  readonly accounts: AccountService;
  readonly accountAdmin: AccountAdmin;
  readonly signUps: SignUps;
  readonly terminalSignIns: TerminalSignIns;
  readonly passkeys: Passkeys;
  readonly oidc: Oidc;
  readonly prefs: PrefsRepo;
  readonly devices: DeviceRepo;
  readonly screenLock: ScreenLock;
}

export const accounts: Area = {
  build,
  handlers: [
    accountHandlers,
    prefsHandlers,
    userHandlers,
    inviteHandlers,
    auditHandlers,
    oidcHandlers,
    lockHandlers,
  ],
};

function build({ platform, database, settings, secrets }: Services): AccountServices {
  const { logger, dataDir } = platform;
  const audit = new AuditLog(database, {
    // Handed over as a function, so the log can ask when it needs to. The answer is yes for a
    // backend that is not local.
    enabled: () => !isLocal(platform),
    onError: logger.error,
  });
  // Passed on without its object, so `record` has to work when it is not called as a method of the
  // log.
  const { record } = audit;
  const accounts = new AccountService({ database, record });
  // Looks the setting up at each call instead of keeping the value that held when the area was
  // built.
  const policy = () => settings.effective.server.signup;
  // Made on each kind of backend, because the broadcasts ask it whether it is locked wherever they
  // run. Just the loading of its file depends on the platform.
  const screenLock = new ScreenLock(join(dataDir, "screen-lock.json"));
  // Elsewhere nobody sits at the computer that the lock is for.
  if (isLocal(platform)) screenLock.load();
  return {
    audit,
    accounts,
    accountAdmin: new AccountAdmin({ database, accounts, secrets }),
    signUps: new SignUps({ database, accounts, policy, record }),
    terminalSignIns: new TerminalSignIns({ accounts }),
    passkeys: new Passkeys({ database, accounts }),
    oidc: new Oidc({ database, accounts, secrets, log: logger.error, fetch: platform.fetch }),
    prefs: new PrefsRepo(database),
    devices: new DeviceRepo(database),
    screenLock,
  };
}
