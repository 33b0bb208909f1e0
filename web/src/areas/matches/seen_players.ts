import { useLayoutEffect } from "preact/hooks";
import { call } from "../../shared/call";
import { championName } from "../../shared/champions";
import { number } from "../../shared/formats";
import { source, useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import type { Impact, Rank } from "./matches";
import * as playerTexts from "./player_texts";
import * as texts from "./texts";
import { rankName, roleName } from "./words";

export interface RecentGame {
    gameId: number;
    queueId: number;
    championId: number;
    win: boolean | null;
    kills: number | null;
    deaths: number | null;
    assists: number | null;
    matchImpact?: Impact | null;
}

export interface SeenPlayer {
    slot: string;
    isSelf: boolean;
    championId: number;
    assignedPosition: string;
    status: "hidden" | "visible" | "loaded" | "partial" | "unavailable";
    identity?: { gameName: string } | null;
    ranked?: Rank[];
    recentGames?: RecentGame[];
    /** How he has done in this ranked season with the champion that he is on. Null when that can't be told. */
    seasonChampion?: { games: number; wins: number; kda: number | null } | null;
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

/** Who is in champion select or in the match, looked up for as long as somebody wants to know. */
export const usePlayers = () => {
    const { value } = useSource(players);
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
    return value;
};

const seasonWords = (t: typeof playerTexts.zh, { games, wins, kda }: NonNullable<SeenPlayer["seasonChampion"]>) =>
    games ? [t.season(wins, games), kda !== null && t.kda(number(kda, 1))].filter(Boolean).join(t.and) : t.firstThisSeason;

const shownGames = 10;

/** What is said of a player; of the matches only those of one queue count, or of all with 0. */
export const useSummary = (player: SeenPlayer, queue = 0) => {
    const t = useTexts(playerTexts);
    const words = useTexts(texts);
    const { championId, identity, ranked = [], recentGames = [], status } = player;
    const games = recentGames.filter(({ queueId }) => !queue || queueId === queue).slice(0, shownGames);
    const decided = games.filter(({ win }) => win !== null);
    const solo = ranked.find(({ queueType }) => queueType === "RANKED_SOLO_5x5");
    const unread = player.coverage?.history === false ? t.unavailable : "";
    const state = { hidden: t.hidden, visible: t.loading, unavailable: t.unavailable, loaded: unread, partial: unread }[status];
    return {
        champion: { id: championId, name: championName(championId) || t.choosing },
        name: identity?.gameName || undefined,
        role: roleName(player.assignedPosition, words),
        rank: solo && rankName(solo),
        season: player.seasonChampion ? seasonWords(t, player.seasonChampion) : undefined,
        record: state || (decided.length > 0 ? t.won(decided.filter(({ win }) => win).length, decided.length) : t.noGames),
        games,
    };
};
