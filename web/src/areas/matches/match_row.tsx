import { clockTime, dayAndTime, matchTime, unknown } from "../../shared/formats";
import { championName } from "../../shared/champions";
import { Player, Result } from "../../shared/parts";
import { useTexts } from "../../shared/texts";
import { type Match, outcome } from "./matches";
import "./matches.css";
import * as texts from "./texts";
import { roleName, scoreText } from "./words";

/** Kills, deaths and assists. */
export const Score = (props: { kills?: number | null; deaths?: number | null; assists?: number | null }) => (
    <span class="kda">
        {props.kills ?? unknown}
        <i>/</i>
        {props.deaths ?? unknown}
        <i>/</i>
        {props.assists ?? unknown}
    </span>
);

export const Outcome = ({ win }: { win?: boolean | null }) =>
    typeof win === "boolean" ? <Result win={win} /> : <span class="result">{unknown}</span>;

/** One match of the player. In a list that is divided by days it has its score, a mark of its own and no day. */
export const MatchRow = ({ match, ofDay }: { match: Match; ofDay?: { mark: string } }) => {
    const t = useTexts(texts);
    const { championId, opponentChampionId, gameCreation, gameDuration } = match;
    const isKnown = championId > 0;
    const opponent = championName(opponentChampionId, match.opponentChampion);
    const { score, teamRank, badge } = match.matchImpact ?? {};
    return (
        <div class={`match-row ${ofDay ? "of-day" : ""}`}>
            <Outcome win={outcome(match)} />
            <Player champion={{ id: championId, name: championName(championId, match.championName) || t.champion }} role={roleName(match.role, t)} />
            {opponent ? <Player small champion={{ id: opponentChampionId ?? opponent, name: opponent }} /> : <span />}
            {isKnown ? <Score {...match} /> : <span class="kda">{unknown}</span>}
            {ofDay && (
                <>
                    <b class="impact">
                        {badge && <i>{badge}</i>} {scoreText(score)}
                        {teamRank && <small>{t.place(teamRank)}</small>}
                    </b>
                    <small>{ofDay.mark}</small>
                </>
            )}
            <small>{gameDuration > 0 ? matchTime(gameDuration) : unknown}</small>
            <small>{gameCreation > 0 ? (ofDay ? clockTime : dayAndTime)(gameCreation) : unknown}</small>
        </div>
    );
};
