import { expect, test } from "vitest";
import { DownloadSpeed } from "./download_speed";
import type { Download, LauncherState } from "./state";
import { textsFor } from "./texts";
import { viewOf } from "./view";

const mb = 1024 * 1024;
const download = (downloaded: number, more: Partial<Download> = {}): Download => ({
    state: "delta",
    version: "2.4.8",
    downloaded,
    contentLength: 100 * mb,
    ...more,
});

test.each<[string, Download, number, string, string, number | "sliding"]>([
    ["a total", download(25 * mb), 0, "25.0 / 100 MB", "", 0.25],
    ["under a minute left", download(41 * mb), mb, "41.0 / 100 MB", "1.0 MB/s · 59s left", 0.41],
    ["a minute and more left", download(25 * mb), mb, "25.0 / 100 MB", "1.0 MB/s · 1m 15s left", 0.25],
    ["a begun second counts", download(99.5 * mb), mb, "99.5 / 100 MB", "1.0 MB/s · 1s left", 0.995],
    ["no total", download(100 * mb, { contentLength: null }), 2 * mb, "100 MB", "2.0 MB/s", "sliding"],
    ["more than announced", download(101 * mb), mb, "101 / 100 MB", "1.0 MB/s · 0s left", 1],
])("a download with %s", (_, state, speed, amount, pace, track) => {
    expect(viewOf(state, speed, textsFor("en-US"))).toMatchObject({ status: "Updating to 2.4.8", amount, pace, track });
});

test("Chinese counts minutes from 60 seconds up, and stands in for every other language", () => {
    expect(textsFor("fr-FR").left(59)).toBe("剩 59 秒");
    expect(textsFor("zh-CN").left(75)).toBe("剩 1 分 15 秒");
});

test.each<[LauncherState, object]>([
    [{ state: "installing", version: "3" }, { status: "Installing 3", track: "sliding", busy: true }],
    [{ state: "reinstall", version: "3" }, { status: "Reinstalling 3", track: "sliding", busy: true }],
    [{ state: "failed", reason: "package", seconds: 3 }, { retry: true, note: expect.stringMatching(/verify.* 3s/) }],
    [{ state: "failed", reason: "installer", seconds: 3 }, { retry: true, note: expect.stringMatching(/installer.* 3s/) }],
    [{ state: "failed", reason: "what?", seconds: 3 }, { retry: true, note: expect.stringMatching(/service.* 3s/) }],
    [{ state: "mainTimedOut" }, { retry: true, status: "Tarnivel is taking longer to start" }],
    [{ state: "starting" }, { status: "Starting", track: "sliding" }],
    [{ state: "unheard of" } as never, { status: "Checking for updates", track: "sliding" }],
])("%o", (state, expected) => {
    expect(viewOf(state, 0, textsFor("en-US"))).toMatchObject(expected);
});

test("the speed is smoothed, and starts anew with each download", () => {
    const speed = new DownloadSpeed();
    expect(speed.next(download(0), 0)).toBe(0);
    expect(speed.next(download(1000), 1000)).toBe(1000);
    expect(speed.next(download(3000), 2000)).toBe(0.7 * 1000 + 0.3 * 2000);
    expect(speed.next(download(2000), 3000)).toBe(0);
    expect(speed.next(download(2500), 3500)).toBe(1000);
    expect(speed.next(download(3000, { state: "full" }), 4000)).toBe(0);
    expect(speed.next(download(4000, { state: "full", version: "2.4.9" }), 5000)).toBe(0);
    expect(speed.next(download(5000, { state: "full", version: "2.4.9" }), 5000)).toBe(0);
    speed.reset();
    expect(speed.next(download(6000, { state: "full", version: "2.4.9" }), 6000)).toBe(0);
});
