/** Orders of a service that makes 3D models. An order is done after its progress was requested a few times. */
export class Orders {
  private readonly asked = new Map<string, number>();

  take(): string {
    const id = `018a210d-8ba4-705c-b111-${String(this.asked.size).padStart(12, '0')}`;
    this.asked.set(id, 0);
    return id;
  }

  /**
   * Returns the progress from 0 to 1, or undefined for an unknown order. The order is done after this many
   * `questions`.
   */
  progress(id: string, questions: number): number | undefined {
    const before = this.asked.get(id);
    if (before === undefined) return undefined;
    this.asked.set(id, before + 1);
    return Math.min(before / questions, 1);
  }
}
