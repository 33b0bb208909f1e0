import { useLayoutEffect, useState } from "preact/hooks";
import { call, type Failure } from "../../shared/call";
import { championName } from "../../shared/champions";
import { wordsFor } from "../../shared/errors";
import { useEvent, useKept } from "../../shared/hooks";
import { Choice, List, Player, Section } from "../../shared/parts";
import { open } from "../../shared/router";
import { source, useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import type { Rank } from "./matches";
import "./matches.css";
import * as playerTexts from "./player_texts";
import * as texts from "./texts";
import { rankName, roleName } from "./words";

interface RecentGame {
    gameId: number;
    queueId: number;
    championId: number;
    win: boolean | null;
    kills: number | null;
    deaths: number | null;
    assists: number | null;
}

interface SeenPlayer {
    slot: string;
    isSelf: boolean;
    championId: number;
    assignedPosition: string;
    status: "hidden" | "visible" | "loaded" | "partial" | "unavailable";
    identity?: { gameName: string } | null;
    ranked?: Rank[];
    recentGames?: RecentGame[];
    /** What could be read of him: of one whose matches weren't, nobody knows whether he has any. */
    coverage?: { history: boolean };
}

interface Players {
    teams: { ally: string[]; enemy: string[] };
    players: Partial<Record<string, SeenPlayer>>;
}

// Asking for them makes the program look them up from then on, until it is told that nobody looks any more.
const players = source<Players | null>({
    ask: "player_inspector_set_active",
    args: { active: true },
    event: "tarn:player-inspector-update",
    brings: "value",
});

let isShown = false;

const useLookUp = () =>
    useLayoutEffect(() => {
        isShown = true;
        return () => {
            isShown = false;
            players.forget(); // the next ones are others
            call("player_inspector_set_active", { active: false })
                .catch(reportError)
                .finally(() => isShown && players.again()); // it may have come after the page's next request
        };
    }, []);

/** The latest games, oldest first like all results; each leads to its match. */
const Games = ({ games }: { games: readonly RecentGame[] }) => (
    <span class="games">
        {games.toReversed().map(({ gameId, championId, win, kills, deaths, assists }) => (
            <button
                type="button"
                class={win === null ? "" : win ? "win" : "loss"}
                title={[championName(championId), [kills, deaths, assists].map((value) => value ?? "–").join("/")].join(" ")}
                onClick={() => open(`/matches/${gameId}/players`)}
            />
        ))}
    </span>
);

const shownGames = 10;

const Line = ({ player, queue }: { player: SeenPlayer; queue: number }) => {
    const t = useTexts(playerTexts);
    const words = useTexts(texts);
    const { championId, identity, ranked = [], recentGames = [], status } = player;
    const champion = championName(championId);
    const games = recentGames.filter(({ queueId }) => !queue || queueId === queue).slice(0, shownGames);
    const decided = games.filter(({ win }) => win !== null);
    const solo = ranked.find(({ queueType }) => queueType === "RANKED_SOLO_5x5");
    const unread = player.coverage?.history === false ? t.unavailable : "";
    const state = { hidden: t.hidden, visible: t.loading, unavailable: t.unavailable, loaded: unread, partial: unread }[status];
    return (
        <div class={`seen-player ${player.isSelf ? "self" : ""}`}>
            <Player
                small={status === "hidden"}
                champion={{ id: championId, name: champion || t.choosing }}
                name={identity?.gameName || undefined}
                role={roleName(player.assignedPosition, words)}
                rank={solo && rankName(solo)}
            />
            <small>{state || (decided.length > 0 ? t.won(decided.filter(({ win }) => win).length, decided.length) : t.noGames)}</small>
            <Games games={games} />
        </div>
    );
};

const queueOf = { all: 0, q_420: 420, q_440: 440 };
type Tag = keyof typeof queueOf;

/** Who the others in champion select or in the match are. */
export default () => {
    const t = useTexts(playerTexts);
    const { value } = useSource(players);
    useLookUp();
    const [tag, setTag] = useKept<Tag>("players' queue", "all");
    const [failure, setFailure] = useState<Failure>();
    // Every window that shows players follows the same choice.
    useEvent<[string]>("tarn:player-inspector-tag-update", ([chosen]) => chosen in queueOf && setTag(chosen as Tag));
    const attempt = (command: string, args?: Record<string, unknown>) =>
        void call(command, args).then(() => setFailure(undefined), setFailure);

    const hasData = ({ championId, status }: SeenPlayer) => championId > 0 || status !== "hidden";
    const teamOf = (slots: readonly string[] = []) => slots.flatMap((slot) => value?.players[slot] ?? []).filter(hasData);
    const teams = [teamOf(value?.teams.ally), teamOf(value?.teams.enemy)];
    if (!teams.flat().length) return null;
    const hasGames = teams.flat().some(({ recentGames }) => recentGames?.length);
    return (
        <>
            {teams.map(
                (team, index) =>
                    team.length > 0 && (
                        <Section
                            title={index ? t.opponents : t.ownTeam}
                            note={index || !failure ? undefined : wordsFor(failure)}
                            link={index ? undefined : { text: t.reload, do: () => attempt("player_inspector_reload") }}
                        >
                            <List items={team} row={(player) => <Line key={player.slot} player={player} queue={queueOf[tag]} />} />
                        </Section>
                    ),
            )}
            {hasGames && (
                <Choice
                    label={t.games}
                    value={tag}
                    options={t.queues}
                    change={(chosen) => attempt("player_inspector_set_match_history_tag", { tag: chosen })}
                />
            )}
        </>
    );
};
