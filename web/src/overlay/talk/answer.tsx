import type { AnswerText } from "../contract";
import { Clauses } from "../clauses";
import { Panel } from "../panel";

/** The conclusion can be read at a glance; who has time reads on. */
export const Answer = ({ panel, question, conclusion, situation }: AnswerText & { panel: string }) => (
    <Panel id={panel} class="guidance answer" role="status">
        {question && <small>{question}</small>}
        <b>
            <Clauses text={conclusion} />
        </b>
        {situation && <small>{situation}</small>}
    </Panel>
);
