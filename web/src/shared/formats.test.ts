import { expect, test } from "vitest";
import { dayAndTime, fileSize, gigabytes, matchTime, signed } from "./formats";
import { speakIn } from "./texts";

const now = new Date(2026, 2, 4, 10, 0).getTime(); // a Wednesday

test.each([
    [[2026, 2, 4, 0, 5], "今天 00:05", "Today 00:05"],
    [[2026, 2, 3, 23, 59], "昨天 23:59", "Yesterday 23:59"],
    [[2026, 1, 27, 21, 0], "周五 21:00", "Fri 21:00"],
    [[2026, 1, 25, 21, 0], "2月25日 21:00", "Feb 25 21:00"],
    [[2025, 11, 31, 8, 0], "2025年12月31日 08:00", "Dec 31, 2025 08:00"],
] as const)("%o", (date, zh, en) => {
    const [year, month, ...rest] = date;
    const ms = new Date(year, month, ...rest).getTime();
    speakIn("zh-CN");
    expect(dayAndTime(ms, now)).toBe(zh);
    speakIn("en-US");
    expect(dayAndTime(ms, now)).toBe(en);
});

test("numbers", () => {
    speakIn("en-US");
    expect([matchTime(425.9), matchTime(3690), gigabytes(340e6), gigabytes(12.4e9)]).toEqual(["7:05", "61:30", "0.3 GB", "12 GB"]);
    expect([fileSize(0), fileSize(320e6), fileSize(999.6e6)]).toEqual(["0.0 MB", "320 MB", "1.0 GB"]);
    expect([signed(1320), signed(-45), signed(0.2), signed(-0.26, 1)]).toEqual(["+1,320", "−45", "0", "−0.3"]);
});
