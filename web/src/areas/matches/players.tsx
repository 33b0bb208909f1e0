import { useState } from "preact/hooks";
import { call, type Failure } from "../../shared/call";
import { championName } from "../../shared/champions";
import { wordsFor } from "../../shared/errors";
import { unknown } from "../../shared/formats";
import { useEvent, useKept } from "../../shared/hooks";
import { Choice, List, Player, Section } from "../../shared/parts";
import { open } from "../../shared/router";
import { useTexts } from "../../shared/texts";
import "./matches.css";
import * as playerTexts from "./player_texts";
import { type RecentGame, type SeenPlayer, usePlayers, useSummary } from "./seen_players";
import * as texts from "./texts";
import { scoreText } from "./words";

const useGameWords = () => {
    const t = useTexts(playerTexts);
    const words = useTexts(texts);
    return ({ championId, kills, deaths, assists, matchImpact }: RecentGame) => {
        const { score, teamRank, badge } = matchImpact ?? {};
        const result = [championName(championId), [kills, deaths, assists].map((value) => value ?? unknown).join("/")].join(" ");
        return [result, typeof score === "number" && t.score(scoreText(score)), teamRank && words.place(teamRank), badge].filter(Boolean).join(" · ");
    };
};

/** The latest games, oldest first like all results; each leads to its match. */
const Games = ({ games }: { games: readonly RecentGame[] }) => {
    const wordsOf = useGameWords();
    return (
        <span class="games">
            {games.toReversed().map((game) => (
                <button
                    type="button"
                    class={game.win === null ? "" : game.win ? "win" : "loss"}
                    title={wordsOf(game)}
                    onClick={() => open(`/matches/${game.gameId}/players`)}
                />
            ))}
        </span>
    );
};

/** `isSecret` says that nothing is told of anybody in his team. */
const Line = ({ player, queue, isSecret }: { player: SeenPlayer; queue: number; isSecret: boolean }) => {
    const { games, record, season, role, ...shown } = useSummary(player, queue);
    return (
        <div class={`seen-player ${player.isSelf ? "own-player" : ""}`}>
            <Player small={player.status === "hidden"} {...shown} role={[season, role].filter(Boolean).join(" · ")} />
            <small>{!isSecret && record}</small>
            <Games games={games} />
        </div>
    );
};

const queueOf = { all: 0, q_420: 420, q_440: 440 };
type Tag = keyof typeof queueOf;

/** Who the others in champion select or in the match are. */
export default () => {
    const t = useTexts(playerTexts);
    const value = usePlayers();
    const [tag, setTag] = useKept<Tag>("players' queue", "all");
    const [failure, setFailure] = useState<Failure>();
    // Every window that shows players follows the same choice.
    useEvent<string>("tarn:player-inspector-tag-update", (chosen) => chosen in queueOf && setTag(chosen as Tag));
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
                            <List
                                items={team}
                                row={(player) => (
                                    <Line key={player.slot} player={player} queue={queueOf[tag]} isSecret={team.every(({ status }) => status === "hidden")} />
                                )}
                            />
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
