// A recorded match as the program tells it: 31 minutes, of which it missed two, and a fight in the twelfth.
type Changes = Partial<Record<number, { kills?: number; deaths?: number; own?: "kill" | "death" | "assist" }>>;

const fights: Changes = {
    3: { kills: 1, own: "kill" }, 6: { deaths: 1 }, 9: { kills: 1, deaths: 1, own: "death" }, 12: { kills: 4, deaths: 2, own: "assist" },
    14: { deaths: 1, own: "death" }, 19: { kills: 2, own: "kill" }, 20: { kills: 1, deaths: 3 }, 24: { kills: 3, deaths: 1, own: "assist" }, 29: { kills: 5, deaths: 2, own: "kill" },
};
const missing = [16, 17];

const players = (minute: number, more: object = {}) => {
    const until = Object.entries(fights).filter(([at]) => Number(at) <= minute).map(([, fight]) => fight!);
    const sum = (value: (fight: NonNullable<Changes[number]>) => number) => until.reduce((all, fight) => all + value(fight), 0);
    const own = (what: string) => sum((fight) => Number(fight.own === what));
    return [
        { player_ref: "self:ahri:3", champion: "Ahri", level: 1 + Math.floor(minute * 0.6), items: [{ item_id: 1056, count: 1 }], scores: { kills: own("kill"), deaths: own("death"), assists: own("assist") }, ...more },
        { player_ref: "team:leesin:2", champion: "Lee Sin", level: minute, scores: { kills: sum(({ kills = 0, own }) => kills - Number(own === "kill")), deaths: sum(({ deaths = 0, own }) => deaths - Number(own === "death")), assists: 0 } },
        { player_ref: "opponent:zed:8", champion: "Zed", level: minute, scores: { kills: 0, deaths: 0, assists: 0 } },
    ];
};
const stateAt = (minute: number) => ({ self_state: { level: 1 + Math.floor(minute * 0.6), current_gold: 340 + ((minute * 517) % 1400), health_ratio: 0.82 }, players: players(minute) });

const minuteAt = (minute: number) => {
    const start_ms = minute * 60_000;
    const bounds = { start_ms, end_ms: start_ms + 60_000 };
    if (missing.includes(minute)) return { ...bounds, source_counts: {}, missing_intervals: [bounds] };
    const gap = minute === 15 ? [{ start_ms: start_ms + 35_000, end_ms: start_ms + 59_999 }] : [];
    return { ...bounds, source_counts: { live_client_sample: 15 }, first_state: stateAt(minute - 1), last_state: stateAt(minute), missing_intervals: gap };
};
const item = (game_time_ms: number, data: object) => ({ game_time_ms, data });

const overview = Array.from({ length: 31 }, (_, minute) => item(minute * 60_000, minuteAt(minute)));
const twelfth = {
    state_window: [
        item(718_000, { players: players(11) }),
        item(727_000, { players: players(11, { items: [{ item_id: 1056, count: 1 }, { item_id: 3020, count: 1 }, { item_id: 1026, count: 1 }] }) }),
        item(741_000, {
            players: players(12, { items: [{ item_id: 3020, count: 1 }] }),
            taken: [
                { event_id: 31, event_name: "DragonKill", event_time_ms: 737_000, taken_by: "team", actor_ref: "team:leesin:2", dragon_type: "Fire" },
                { event_id: 32, event_name: "TurretKilled", event_time_ms: 740_000, taken_by: "opponent" },
            ],
        }),
    ],
    events: [
        item(722_000, { event_kind: "status_decision", delivery_status: "evaluated", value: { status: { tone: "prepare", label: "对位即将回线" } } }),
        item(730_000, { event_kind: "status_decision", delivery_status: "emitted", value: { status: { tone: "danger", label: "敌方打野在中路" } } }),
        item(731_000, { event_kind: "live_guidance_emitted", delivery_status: "emitted", value: { guidance: { text: "先退到塔下，等打野过来再打" } } }),
        item(748_000, { event_kind: "teamfight_taskbar_emitted", delivery_status: "emitted", value: {} }),
        item(752_000, { event_kind: "reminder_fired", value: { ruleId: "ward-river" } }),
    ],
    coach_notes: [item(731_000, { text: "先退到塔下，等打野过来再打" })],
};

/** What the program answers about it. */
export const recordedMatch = (more: object = {}) => ({ payload }: { payload: { kind: string; startMs: number } }) => {
    const isTwelfth = payload.startMs >= 714_000 && payload.startMs < 780_000;
    const asked = isTwelfth ? twelfth[payload.kind as keyof typeof twelfth] : [item(payload.startMs, { players: [] })];
    return {
        success: true,
        evidence: payload.kind === "overview" ? overview : asked,
        coverage: { truncated: false },
        unknowns: ["coach_note:source_missing", "live_client_sample:coverage_gaps", "live_client_sample:parse_errors:3"],
        wholeRecording: null,
        alignedWindows: [],
        ...more,
    };
};
