import type { PageProps } from "../../main/area";
import type { Failure } from "../../shared/call";
import { championName } from "../../shared/champions";
import { dayAndTime, matchTime, number, unknown } from "../../shared/formats";
import { Page, Player, Section, State, Table } from "../../shared/parts";
import { useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import { Equipment } from "./equipment";
import { matchDetail, type MatchDetail, type MatchPlayer, teamsOf } from "./match_detail";
import { Outcome, Score } from "./match_row";
import { useMatchTitle } from "./match_title";
import { isRemake } from "./matches";
import * as matchTexts from "./match_texts";
import * as texts from "./texts";
import { roleName, scoreText } from "./words";

const known = (value: number | undefined) => (value === undefined ? unknown : number(value));

/** The sum of what all have; undefined if it isn't known of one. */
const total = (team: readonly MatchPlayer[], key: keyof MatchPlayer["numbers"]) =>
    team.reduce<number | undefined>((sum, { numbers }) => {
        const value = numbers[key];
        return sum === undefined || value === undefined ? undefined : sum + value;
    }, 0);

const Team = ({ team, title }: { team: readonly MatchPlayer[]; title: string }) => {
    const t = useTexts(matchTexts);
    const words = useTexts(texts);
    const kills = total(team, "kills");
    const gold = total(team, "gold");
    const facts = [kills !== undefined && t.kills(number(kills)), gold !== undefined && t.goldOf(number(gold))];
    return (
        <div class="team">
            <Section title={title} note={facts.filter(Boolean).join(" · ")}>
                <Table
                    rows={team}
                    columns={[
                        {
                            name: t.player,
                            of: ({ championId, championName: given, name, role, isSelf }) => (
                                <span class={isSelf ? "own-player" : ""}>
                                    <Player
                                        champion={{ id: championId, name: championName(championId, given) || words.champion }}
                                        name={name || undefined}
                                        role={roleName(role, words)}
                                    />
                                </span>
                            ),
                        },
                        { name: t.equipment, of: (player) => <Equipment of={player} /> },
                        { name: t.kda, number: true, of: ({ numbers }) => <Score {...numbers} /> },
                        ...(team.some(({ score }) => scoreText(score) !== unknown)
                            ? [{ name: t.score, number: true, of: ({ score }: MatchPlayer) => <b>{scoreText(score)}</b> }]
                            : []),
                        { name: t.damage, number: true, of: ({ numbers }) => known(numbers.damage) },
                        { name: t.gold, number: true, of: ({ numbers }) => known(numbers.gold) },
                        { name: t.minions, number: true, of: ({ numbers }) => known(numbers.minions) },
                        { name: t.vision, number: true, of: ({ numbers }) => known(numbers.vision) },
                    ]}
                />
            </Section>
        </div>
    );
};

const Facts = ({ match, win }: { match: MatchDetail; win?: boolean }) => {
    const t = useTexts(matchTexts);
    const { queueId, gameDuration, gameCreation } = match.game;
    return (
        <div class="match-facts">
            {win !== undefined && <Outcome win={win} />}
            {t.queues[queueId ?? 0] && <span>{t.queues[queueId ?? 0]}</span>}
            {!!gameDuration && <span>{matchTime(gameDuration)}</span>}
            {!!gameCreation && <span>{dayAndTime(gameCreation)}</span>}
            {match.warning && <small>{t.otherSource}</small>}
        </div>
    );
};

/** The program tells in a sentence of its own which sources it has tried. */
const reason = ({ code, answer }: Failure, t: typeof matchTexts.zh) => {
    const said = String((answer as { error?: unknown } | undefined)?.error ?? code);
    return /^(match detail source unavailable|LCU credentials unavailable)/.test(said) ? t.needsClient : t.failed;
};

/** One match with everybody who played it. */
export default ({ id = "" }: PageProps) => {
    const t = useTexts(matchTexts);
    const words = useTexts(texts);
    const { value: match, failure, again } = useSource(matchDetail(id));
    const teams = match ? teamsOf(match) : [];
    const self = teams.flat().find(({ isSelf }) => isSelf);
    const sameRole = teams.slice(1).flat().filter(({ role }) => roleName(role, words) && role === self?.role);
    const opponent = sameRole.length === 1 ? sameRole[0] : undefined;
    const title = useMatchTitle(id, self && { ...self, opponentChampionId: opponent?.championId, opponentChampion: opponent?.championName });
    if (!match)
        return (
            <Page title={title}>
                {failure ? (
                    <State kind="failed" text={reason(failure, t)} action={{ text: t.again, do: again }} />
                ) : (
                    <State kind="loading" />
                )}
            </Page>
        );
    const names = self ? [t.ownTeam, t.opponents] : [t.oneTeam, t.otherTeam];
    return (
        <Page title={title}>
            <Facts match={match} win={isRemake(match.game.gameDuration) ? undefined : self?.win} />
            {teams.length ? teams.map((team, index) => <Team team={team} title={names[index] ?? t.otherTeam} />) : <State kind="empty" text={t.nobody} />}
        </Page>
    );
};
