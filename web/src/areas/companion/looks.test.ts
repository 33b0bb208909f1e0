import { expect, test, vi } from "vitest";
import type { LookPackage } from "../../shared/companion_look";

vi.stubGlobal("window", {});
const { olderOf } = await import("./looks");

const look = (version: string, more: Partial<LookPackage> = {}) => ({ packageSegment: `owl@${version}`, id: "Owl", version, ...more }) as LookPackage;

test.each([
    ["a newer version updates the newest", { installed: [look("1.0.0"), look("1.9.0"), look("1.10.0")], damaged: [] }, "1.10.0"],
    ["or the one that is worn", { installed: [look("1.0.0"), look("1.9.0")], damaged: [], worn: "owl@1.0.0" }, "1.0.0"],
    ["an older one is added beside", { installed: [look("2.1.0")], damaged: [] }, undefined],
    ["so is what has another name", { installed: [look("1.0.0", { id: "Fox" })], damaged: [] }, undefined],
    ["the same takes its own place", { installed: [look("1.0.0"), look("2.0.0")], damaged: [] }, undefined],
    ["also when that one is damaged", { installed: [look("1.0.0")], damaged: ["owl@2.0.0"] }, undefined],
])("%s", (_, looks, expected) => expect(olderOf(looks, { id: "Owl", version: "2.0.0" })?.version).toBe(expected));
