import { expect, test } from "vitest";
import { adviceOf, shareOf, stateOf } from "./advice";

test("a win rate is a share, however the backend writes it", () => {
    expect([0.53, 53, "53", 0, null, "", "much", 530].map(shareOf)).toEqual([0.53, 0.53, 0.53, 0, undefined, undefined, undefined, undefined]);
});

test("the player is told whom to pick and who meets whom, in the lanes' order", () => {
    const advice = adviceOf({
        top_picks: [{ hero: { key: "Garen" }, wr: 0.53, matchup_enemy_key: "Darius" }, { wr: 0.5 }],
        draft_decision: { recommended_bans: [{ hero: { key: "Zed" } }, {}] },
        match_forecast: { lanes: { MID: { my_key: "Ahri", enemy_hero: "None" }, TOP: { matchup_wr: 0.48 }, JUNGLE: {} } },
        team_strategy: { lineup_coach: { headline: " ", one_sentence: "Win late" } },
    });
    expect(advice.picks).toEqual([{ champion: { key: "Garen" }, share: 0.53, against: { key: "Darius" } }]);
    expect(advice.bans).toEqual([{ key: "Zed" }]);
    expect(advice.lanes.map(({ role, ally, enemy, share }) => [role, ally?.key, enemy?.key, share])).toEqual([
        ["TOP", undefined, undefined, 0.48],
        ["MID", "Ahri", undefined, undefined],
    ]);
    expect(advice.plan).toBe("Win late");
});

test("it is clear why there is no advice", () => {
    const pick = { hero: { key: "Garen" } };
    expect(stateOf(null)).toBe("nothing");
    expect(stateOf({ error: true })).toBe("failed");
    expect(stateOf({ error: true, reason: "not_offered" })).toBe("notOffered");
    expect(stateOf({ top_picks: [], selected_pick: { scoring_status: "pending" } })).toBe("pending");
    expect(stateOf({ top_picks: [], meta: { candidate_status: "pending" } })).toBe("pending");
    expect(stateOf({ top_picks: [pick], selected_pick: { scoring_status: "pending" } })).toBe("ready");
});
