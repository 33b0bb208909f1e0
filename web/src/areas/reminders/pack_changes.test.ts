import { expect, test } from "vitest";
import { changesOf } from "./pack_changes";
import type { Pack, Rule } from "./reminder_library";

const rule = (name: string, text: string, branches?: string[]) => ({ name, text, branches: branches?.map((each) => ({ text: each })) }) as unknown as Rule;
const words = ({ text, branches }: Partial<Rule>) => [text!, ...(branches ?? []).map((each) => each.text)];

test("whatever a pack says differently is named, also in a single situation", () => {
    const plan = [rule("A", "Ward."), rule("B", "Push."), rule("C", "Go.", ["Go.", "Stay."]), rule("", "Mine."), rule("D", "Last.")];
    const [same, renamed, other, situation, added, second] = [
        rule("A", "Ward."), rule("New name", "Push."), rule("D", "Lies."), rule("C", "Go.", ["Go.", "Lies."]), rule("", "More."), rule("A", "Ward twice."),
    ];
    const { before, gone } = changesOf({ rules: [same, renamed, other, situation, added, second] } as unknown as Pack, plan, words);
    expect([...before]).toEqual([
        [other, ["Last."]],
        [situation, ["Go.", "Go.", "Stay."]],
        [added, null],
        [second, null],
    ]);
    expect(gone).toEqual([plan[3]]);
});
