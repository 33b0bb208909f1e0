import { open } from "../../shared/router";
import { Form, List, Section } from "../../shared/parts";
import { useTexts } from "../../shared/texts";
import { MatchRow } from "./match_row";
import { outcome, useNewestMatches } from "./matches";
import { Ranks } from "./ranks";
import * as texts from "./texts";

const shownMatches = 8;

export const LatestMatches = () => {
    const t = useTexts(texts);
    const { matches = [] } = useNewestMatches().value ?? {};
    if (!matches.length) return null;
    return (
        <Section title={t.latest} link={{ text: t.all, do: () => open("/matches") }}>
            <List
                items={matches.slice(0, shownMatches)}
                row={(match) => <MatchRow key={match.gameId} match={match} />}
                open={({ gameId }) => open(`/matches/${gameId}/players`)}
            />
        </Section>
    );
};

export const LastResults = () => {
    const t = useTexts(texts);
    const { matches = [] } = useNewestMatches().value ?? {};
    const won = matches.map(outcome).filter((win) => win !== undefined);
    if (!won.length) return null;
    return (
        <Section title={t.last(won.length)}>
            <Form won={won.reverse()} />
        </Section>
    );
};

export const HomeRanks = () => <Ranks page={useNewestMatches().value} />;
