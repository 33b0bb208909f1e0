import { type SeenPlayer, usePlayers, useSummary } from "../../areas/matches/seen_players";
import { Picture } from "../../shared/parts/picture";
import { useTexts } from "../../shared/texts";
import * as texts from "./texts";

const Teammate = ({ player }: { player: SeenPlayer }) => {
    const { champion, name = champion.name, role, rank, record } = useSummary(player);
    return (
        <li class={player.isSelf ? "self" : undefined}>
            <Picture of="champion" id={champion.id} name={champion.name} size={40} />
            <span>
                <b>{name}</b>
                <small>{[role, rank].filter(Boolean).join(" · ")}</small>
            </span>
            <small>{record}</small>
        </li>
    );
};

/** Who the player's teammates are, and how they have been doing. */
export const Team = () => {
    const t = useTexts(texts);
    const value = usePlayers();
    if (!value) return null; // nobody knows yet whether they are hidden
    const allies = value.teams.ally.flatMap((slot) => value.players[slot] ?? []);
    const known = allies.filter(({ championId, status }) => championId > 0 || status !== "hidden");
    if (!known.length) return <p role="status">{t.hidden}</p>;
    return (
        <ul class="team">
            {known.map((player) => (
                <Teammate key={player.slot} player={player} />
            ))}
        </ul>
    );
};
