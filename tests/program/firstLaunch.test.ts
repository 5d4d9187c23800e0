// A fresh computer without model or account: the real program, its service, and a folder on the disk.
import { expect, test } from "vitest";
import { useBrowser } from "./browser";
import { look, write } from "./folder";
import { catchAddresses, makeHome, startQuorva, startSignedIn } from "./quorva";
import { signUp } from "./signUp";
import { press } from "./sorting";

const newProfile = useBrowser();

async function openWindow(url: string, locale = "en-US") {
  const profile = await newProfile({ isNew: true, locale, viewport: { width: 800, height: 600 } });
  const page = await profile.newPage();
  await page.goto(url);
  return page;
}

test("somebody new sorts a folder, finds a file by its name, undoes the sort and signs up", async () => {
  const home = makeHome();
  const folder = `${home}/Downloads`;
  write(folder, {
    "May bill.txt": "May",
    "June bill.txt": "June",
    "July bill.txt": "July",
    "beach.jpg": "sand",
    "Letters/Dear aunt.txt": "Hello",
  });
  write(home, { ".config/user-dirs.dirs": 'XDG_DESKTOP_DIR="$HOME/"\nXDG_DOWNLOAD_DIR="$HOME/Downloads"\n' });
  const before = look(folder);
  const nextAddress = catchAddresses(home);
  const quorva = await startQuorva(home);
  const window = await openWindow(quorva.url);

  const downloads = window.getByRole("button", { name: "Downloads 3 documents" });
  await downloads.click();
  await window.getByText("Please agree first.").waitFor();
  await window.keyboard.press("Space");
  expect(await window.getByRole("button", { name: "Desktop" }).count()).toBe(0);
  quorva.chooseFolder(home);
  await press(window, "Choose another folder…");
  await window.getByText("Quorva does not scan your whole home folder.").waitFor();

  await downloads.click();
  await window.getByText("The contents of your files were not read.").waitFor();
  await press(window, "Review the plan");
  await window.getByText("No language model was used").waitFor();
  expect(look(folder)).toEqual(before);
  await window.getByRole("button", { name: "Apply sort" }).dblclick();
  await window.getByText("3 files organized.").waitFor();
  expect((await quorva.call("list_backups", {})).backups).toHaveLength(1);

  // The demonstration finds the files where they lie now.
  const moved = look(folder).filter(({ path }) => path.includes("bill"));
  expect(moved.map((file) => "holds" in file && file.holds).sort()).toEqual(["July", "June", "May"]);
  for (const { path } of moved) await window.getByText(`~/Downloads/${path}`).waitFor();
  await window.getByRole("searchbox").fill("aunt");
  await window.getByText("~/Downloads/Letters/Dear aunt.txt").waitFor();
  await window.getByRole("searchbox").fill("BILL june");
  await window.getByText("~/Downloads/Documents/June bill.txt").waitFor();

  await press(window, "Undo");
  await window.getByText("3 files put back where they were.").waitFor();
  await window.getByText("~/Downloads/June bill.txt").waitFor();
  expect(look(folder)).toEqual(before);

  expect(await quorva.call("typeahead_search", { query: "june" })).toEqual([]);
  await press(window, "Let Quorva read this folder");
  await window.getByText("Content analysis is on.").waitFor();
  await press(window, "Open Quorva");
  await expect
    .poll(() => quorva.call("typeahead_search", { query: "june" }))
    .toMatchObject([{ fileName: "June bill.txt" }]);
  await window.getByText("You need an account for more sorts").waitFor();
  await window.getByText("By continuing, you agree").waitFor();
  await signUp(home, window, async () => openWindow(await nextAddress()), { hasAgreed: true });
  await press(window, "Reddit");
  await window.reload();
  await window.getByRole("link", { name: "Activity" }).waitFor();
  expect(await window.getByText("Quick question").count()).toBe(0);
  expect(await quorva.call("get_spaces", {})).toMatchObject([{ name: "Downloads", folderPath: folder }]);
});

test("it is shown once, not to whoever is signed in, and again when that is asked for", async () => {
  const quorva = await startQuorva(makeHome());
  await press(await openWindow(quorva.url), "Skip setup");
  await expect.poll(() => quorva.call("get_setting", { key: "has_launched" })).toBe("true");
  await (await openWindow(quorva.url)).getByRole("button", { name: "Sign up with email" }).waitFor();

  const window = await openWindow((await startSignedIn(makeHome())).url);
  const frame = window.getByRole("link", { name: "Activity" });
  await frame.waitFor();
  await window.goto(new URL("/?reset_onboarding=1", window.url()).href);
  await press(window, "Skip setup");
  await frame.waitFor();
  await window.reload();
  await frame.waitFor();
});

test("folders and reasons are in the person's language", async () => {
  const home = makeHome();
  write(`${home}/Downloads`, { "Rechnung.txt": "Mai" });
  const window = await openWindow((await startQuorva(home)).url, "de-DE");
  await window.getByRole("checkbox").check();
  await window.getByRole("button", { name: "Downloads 1 Dokument" }).click();
  await press(window, "Plan prüfen");
  await window.getByRole("row", { name: "Rechnung.txt Dokumente TXT-Datei" }).waitFor();
});
