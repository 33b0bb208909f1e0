import { expect, test } from "vitest";
import { lineupOf, moved } from "./lineup";

const session = {
    myTeam: [
        { cellId: 0, championId: 103, championKey: "Ahri", assignedPosition: "middle" },
        { cellId: 1, championId: 86, championKey: "Garen", assignedPosition: "top" },
        { cellId: 2, championId: 0, assignedPosition: "jungle" },
    ],
    theirTeam: [{ cellId: 5, championId: 122, championKey: "Darius" }, { cellId: 6, championId: 64, championKey: "LeeSin" }],
    localPlayerCellId: 1,
};
const withPicks = { ...session, actions: [[{ type: "pick" }]] };
const advice = { match_forecast: { lanes: { TOP: { my_key: "Ahri", enemy_key: "Darius" }, MID: { enemy_key: "Zed" } } } };

test("the client's word counts first, then the analysis; champions are named as in the session", () => {
    const { myLaneAssignments, enemyLaneAssignments, ownRole } = lineupOf(withPicks, advice, {});
    expect(myLaneAssignments).toEqual({ lanes: { MID: "103", TOP: "86" }, others: [] });
    expect(enemyLaneAssignments).toEqual({ lanes: { TOP: "122" }, others: ["64"] });
    expect(ownRole).toBe("TOP");
    expect(lineupOf({ ...session, localPlayerCellId: 2 }, null, {}).ownRole).toBe("JUNGLE");
    expect(lineupOf(session, null, {}).myLaneAssignments.lanes).toEqual({ MID: "Ahri", TOP: "Garen" });
});

test("whom the player moves changes places with who was there", () => {
    const lineup = (by: object) => lineupOf(withPicks, advice, by);
    const swapped = moved({}, lineup({}).myLaneAssignments, "103", "TOP");
    expect(swapped).toEqual({ TOP: "103", MID: "86" });
    const after = lineup({ myLaneAssignments: swapped }).myLaneAssignments;
    expect(after.lanes).toEqual(swapped);
    expect(moved(swapped, after, "103", "JUNGLE")).toEqual({ MID: "86", JUNGLE: "103" });

    const placed = moved({}, lineup({}).enemyLaneAssignments, "64", "TOP");
    expect(lineup({ enemyLaneAssignments: placed }).enemyLaneAssignments).toEqual({ lanes: { TOP: "64" }, others: ["122"] });
    expect(lineup({ myLaneAssignments: { TOP: "999" } }).myLaneAssignments.lanes).toEqual({ MID: "103", TOP: "86" });
});
