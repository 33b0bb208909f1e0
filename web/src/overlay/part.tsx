import { Component, type ComponentChildren, type ErrorInfo } from "preact";
import { reportBrokenPart } from "../shared/reports";

const broken = new Set<string>();

/** The match is over: the next one may find all parts whole. */
export const mendParts = () => broken.clear();

/**
 * Keeps a fault in one part of the overlay from taking the others with it. The broken one leaves nothing in its place
 * until the next match, also when the player looks at something else in between.
 */
export class Part extends Component<{ name: string; children: ComponentChildren }, { isBroken: boolean }> {
    override state = { isBroken: broken.has(this.props.name) };

    override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
        broken.add(this.props.name);
        reportBrokenPart(error, componentStack);
        this.setState({ isBroken: true });
    }

    render() {
        return this.state.isBroken ? null : this.props.children;
    }
}
