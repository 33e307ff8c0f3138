import { expect, test } from "vitest";
import { scrubSecrets } from "./scrub-secrets.ts";

const who = { home: "/home/ada", words: ["ada", "engine-1", "x"] };
const random = "a1B2c3D4".repeat(5);

test.each([
  // By their shape.
  [
    `-----BEGIN RSA PRIVATE KEY-----\n${random}\n-----END RSA PRIVATE KEY-----\nEnd`,
    "<private key>\nEnd",
  ],
  [
    "postgres://bob:p@ss@db/x redis://:pw@db",
    "postgres://<credentials>@db/x redis://<credentials>@db",
  ],
  [
    `sk-proj-${random} sk_live_${random} task-management-tool`,
    "<token> <token> task-management-tool",
  ],
  [
    `ghp_${random},AIza${random} r8_${random} pk_users_by_name_index`,
    "<token>,<token> <token> pk_users_by_name_index",
  ],
  ["eyJhbGciOiJIUzI1NiJ9.eyJzdWIiOiIxMjM0In0.c2ln", "<token>"],
  [
    "curl -u bob:hunter22 https://a.example/?q=1&api_key=abc&b",
    "curl -u bob:<redacted> https://a.example/?q=1&api_key=<token>&b",
  ],
  // By their name.
  ["db_password = hunter22, next", "db_password = <redacted>, next"],
  ["password: 12345678 max_tokens=4096", "password: 12345678 max_tokens=4096"],
  [`token = "\${MY_TOKEN}" key: "\${secret:own}"`, `token = "\${MY_TOKEN}" key: "<secret ref>"`],
  [String.raw`"password": "a\"bcdefgh", "port": 80`, '"password": "<redacted>", "port": 80'],
  [
    "**Password:** hunter22 --token abcdefg --all",
    "**Password:** <redacted> --token <redacted> --all",
  ],
  ["Authorization: token abcdef123\nHost: a", "Authorization: <redacted>\nHost: a"],
  ["-H 'Cookie: theme=dark; sid=abc' -v", "-H 'Cookie: <redacted>' -v"],
  [
    "ENV DB_PASSWORD hunter22\nENV NODE_ENV production",
    "ENV DB_PASSWORD <redacted>\nENV NODE_ENV production",
  ],
  ["DB_PASS=hunter22 smtpPass: 'hunter22'", "DB_PASS=<redacted> smtpPass: '<redacted>'"],
  [
    '{"pass": "hunter22"} --pass=hunter22 PASS: test_login pass: 1234567',
    '{"pass": "<redacted>"} --pass=<redacted> PASS: test_login pass: 1234567',
  ],
  [
    "mysql -uroot -phunter db; x -pSECRET99 -p 80 -p8080:80 -print0 -pedantic",
    "mysql -uroot -p<redacted> db; x -p<redacted> -p 80 -p8080:80 -print0 -pedantic",
  ],
  [
    "the password hunter22 works, a password is needed; login bob password secretive",
    "the password <redacted> works, a password is needed; login bob password <redacted>",
  ],
  [
    `[['Authorization', 'Token abcdef99'], ["X-Auth-Key", "abcdef99"]]`,
    `[['Authorization', '<redacted>'], ["X-Auth-Key", "<redacted>"]]`,
  ],
  ["X-Auth-Key: abcdef99", "X-Auth-Key: <redacted>"],
  [
    `npm_${random} npm_config_registry SG.${random}.${random}`,
    "<token> npm_config_registry <token>",
  ],
  [
    "https://hooks.slack.com/services/T0/B0/abc https://discord.com/api/webhooks/1/abc src/hooks/use-x.ts",
    "https://hooks.slack.com/<token> https://discord.com/api/webhooks/<token> src/hooks/use-x.ts",
  ],
  [`id-token.eyJhbGciOiJIUzI1.eyJzdWIiOiIx.c2ln`, "id-token.<token>"],
  // Whose computer it is.
  [
    "at file:///home/ada/a.ts:3 Ada engine-1.lan adam",
    "at file://~/a.ts:3 <private> <private>.lan adam",
  ],
  // In JSON, in JSON within JSON, in colour, and encoded for an address.
  [
    String.raw`{"text":"A=1\nKEY=sk-ant-${random}\nada"}`,
    String.raw`{"text":"A=1\nKEY=<token>\n<private>"}`,
  ],
  [
    String.raw`"{\"secret\":\"hunter22\",\"a\":\"b\"}"`,
    String.raw`"{\"secret\":\"<redacted>\",\"a\":\"b\"}"`,
  ],
  [String.raw`"say \"PASSWORD=hunter22\" now"`, String.raw`"say \"PASSWORD=<redacted>\" now"`],
  [`\u001b[32mghp_${random}`, "\u001b[32m<token>"],
  [
    "next=https%3A%2F%2Fb%3Apw%40a%2F%3Ftoken%3Dabc 100%25",
    "next=https://<credentials>@a/?token=<token> 100%25",
  ],
  ["%252Fhome%252Fada%252Fx", "~/x"],
])("%j becomes %j", (text, scrubbed) => {
  expect(scrubSecrets(text, who)).toBe(scrubbed);
});

test("a Windows home folder is known in each of its spellings", () => {
  const windows = { home: "C:\\Users\\Ada", words: [] };
  const text = String.raw`C:\Users\Ada\x "C:\\Users\\Ada\\x" file:///C:/Users/Ada/x`;
  expect(scrubSecrets(text, windows)).toBe(String.raw`~\x "~\\x" file:///~/x`);
});

test("the time for a text grows with its length, and no faster", () => {
  const awkward = [
    ...["%25", "key", 'token="', "://a:", "--a", "eyJ", "password=", "\\"],
    ...["eyJ-", "${secret:", "-----BEGIN ", "PRIVATE KEY", "mysql ", "login a ", "a/webhook"],
  ];
  const start = process.cpuUsage();
  for (const piece of awkward) scrubSecrets(piece.repeat(400_000 / piece.length), who);
  expect(process.cpuUsage(start).user).toBeLessThan(10_000_000);
});
