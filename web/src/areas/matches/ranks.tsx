import { number, unknown } from "../../shared/formats";
import { Picture, Section } from "../../shared/parts";
import { useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import { type MatchPage, type Rank, ranksOf } from "./matches";
import * as texts from "./texts";
import { rankName } from "./words";

const known = (value?: number | null) => (typeof value === "number" ? number(value) : unknown);

const RankList = ({ ranks = [] }: { ranks?: readonly Rank[] }) => {
    const t = useTexts(texts);
    if (!ranks.length) return null;
    return (
        <Section title={t.ranks}>
            {ranks.map((rank) => {
                const name = rankName(rank);
                const { wins, losses } = rank;
                return (
                    <div class="rank">
                        <b>{name || t.noRank}</b>
                        <span>{name && t.points(known(rank.leaguePoints))}</span>
                        <small>{t.queues[rank.queueType] ?? rank.queueType}</small>
                        <small>{typeof wins === "number" && typeof losses === "number" && wins + losses > 0 && t.record(wins, losses)}</small>
                    </div>
                );
            })}
        </Section>
    );
};

const RanksNow = ({ puuid }: { puuid: string }) => <RankList ranks={useSource(ranksOf(puuid)).value?.data.queues} />;

/** Who played last. He may have several accounts, and the client is closed: nothing else says whose matches these are. */
const LastPlayer = ({ gameName: name, profileIconId, summonerLevel: level, rank }: NonNullable<MatchPage["offlineAccount"]>) => {
    const t = useTexts(texts);
    return (
        <>
            {name && (
                <Section>
                    <div class="partner">
                        <Picture of="player" id={profileIconId} name={name} />
                        <b>{name}</b>
                        {level > 0 && <small>{t.level(level)}</small>}
                    </div>
                </Section>
            )}
            <RankList ranks={rank?.queues} />
        </>
    );
};

/** The ranks of the list's player: from the client, or while it is closed those that it told last. */
export const Ranks = ({ page }: { page?: MatchPage }) => {
    if (page?.offlineAccount) return <LastPlayer {...page.offlineAccount} />;
    return page?.puuid ? <RanksNow puuid={page.puuid} /> : null;
};
