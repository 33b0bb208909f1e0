import { expect, test, vi } from "vitest";

const sent: { heroes: number[] }[] = [];
const invoke = (_command: string, change: { heroes: number[] }) => (sent.push(change), new Promise(() => {})); // a slow program
vi.stubGlobal("window", { tarnivel: { invoke } });
const { championPool, saveHeroes } = await import("./saved_pool");

test("who removes a second champion before the program has answered doesn't get the first one back", () => {
    championPool.known = { value: { roles: { MID: { heroes: [103, 61, 99], source: "auto" } } } as never };
    const remove = (champion: number) => void saveHeroes("MID", championPool.known.value!.roles.MID.heroes.filter((each) => each !== champion));
    remove(103);
    remove(99);
    expect(sent.at(-1)!.heroes).toEqual([61]);
});
