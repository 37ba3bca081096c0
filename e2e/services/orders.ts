/** The orders of a service that makes meshes: each is done once it was asked for a few times. */
export class Orders {
  private readonly asked = new Map<string, number>();

  take(): string {
    const id = `018a210d-8ba4-705c-b111-${String(this.asked.size).padStart(12, '0')}`;
    this.asked.set(id, 0);
    return id;
  }

  /** How far it is, from 0 to 1; nothing for an order that was never taken. */
  progress(id: string, questions: number): number | undefined {
    const before = this.asked.get(id);
    if (before === undefined) return undefined;
    this.asked.set(id, before + 1);
    return Math.min(before / questions, 1);
  }
}
