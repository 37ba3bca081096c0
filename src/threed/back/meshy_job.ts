import { PlainError } from '../../base/core/plain_error.js';
import { plain } from '../../base/back/plain_errors.js';
import type { Attachment } from '../../ai/core/request.js';
import { Refusal, sceneSize } from '../../engine/back/api.js';
import { CREDIT_USD } from '../core/meshy_price.js';
import { sizeFrom } from '../core/size_from.js';
import { ModelBuild, type BuildOptions } from './build.js';
import { paidFor } from './paid_for.js';
import { grab, imageTo3d, type MeshyModel } from './meshy.js';
import { ServiceError } from './service.js';

interface MeshyOptions extends BuildOptions {
  meshyKey: string;
  image: Attachment;
}

/** Image to 3D: Meshy makes a model from a picture, and the engine scales it to its size in millimeters. */
export class MeshyJob extends ModelBuild {
  private cur: { n: number; label: string; meshy?: true } | null = null;

  constructor(private readonly job: MeshyOptions) {
    super(job);
  }

  cost(): number {
    return this.usage.credits * CREDIT_USD;
  }

  protected async make(): Promise<void> {
    try {
      await this.fromPicture();
    } catch (error) {
      if (this.cur)
        this.emit({ type: 'step', ...this.cur, state: 'error', tripo: true, error: plain(error) });
      throw error;
    }
  }

  private async fromPicture(): Promise<void> {
    const { image, task } = this.job;
    if (!/^image\/(png|jpeg)$/.test(image.mime))
      throw new PlainError(
        'Meshy needs a PNG or JPG picture. Save the picture as PNG or JPG and send it again.',
      );
    this.emit({ type: 'preview', png: image.data, view: 'picture', label: 'Started from your picture' });
    const file = this.f('meshy.glb');
    const model = await this.fromMeshy();
    await grab(model.glb, file, 300, this.signal);
    await this.showThumb(model.thumb);
    if (this.stopped) throw new ServiceError('Stopped.', { stopped: true });

    const size = sizeFrom(task);
    this.step(`Sizing it for print: ${size.mm} mm ${size.fit === 'height' ? 'tall' : 'on its longest side'}`);
    await this.startEngine();
    this.status('Sizing the model');
    await this.send({ cmd: 'reset' });
    const reply = await this.send({
      cmd: 'import',
      path: file,
      name: 'Model',
      size_mm: size.mm,
      fit: size.fit,
      location: [0, 0, 0],
    });
    if (!reply.ok) throw new Refusal(reply, "The 3D engine couldn't open Meshy's model. Try again.");
    await this.pushModel();
    this.step(null);

    const sides = sceneSize(reply)?.map(Math.round).join(' × ') ?? size.mm;
    this.summary = [
      `Made from your picture with Meshy, then sized for printing: ${sides} mm (width × depth × height).`,
      "- Colors: the GLB file keeps Meshy's painted colors. The STL is one solid shape for any slicer.",
      !size.said && '- Size: 100 mm tall by default. Send it back with a size, like "make it 150 mm tall".',
      '- Need a base, a stand, a hole for a keychain ring or lettering? Send it back and the 3D designer adds it in the 3D engine.',
      `- Meshy credits used: ${this.usage.credits} (about $${this.cost().toFixed(2)}).`,
    ]
      .filter(Boolean)
      .join('\n');
    this.finished = true;
  }

  protected override delivered(): void {
    paidFor.drop(this.job.image.data);
  }

  protected override paidFor(): boolean {
    return paidFor.of(this.job.image.data) !== undefined;
  }

  private async fromMeshy(): Promise<MeshyModel> {
    const { meshyKey, image } = this.job;
    this.step('Sending your picture to Meshy', 'Sending the picture');
    const sculpting = () => {
      if (!this.cur?.meshy)
        this.step('Meshy is turning the picture into a 3D model', 'Sculpting in Meshy', true);
    };
    const onProgress = (progress: number) => {
      sculpting();
      this.emit({ type: 'step', ...this.cur!, state: 'running', tripo: true, progress });
    };
    const mayPay = (dollars: number) => {
      if (this.overBudget(dollars)) return false;
      this.emitUsage(dollars);
      return true;
    };
    try {
      const model = await imageTo3d(meshyKey, image, { onProgress, signal: this.signal, mayPay });
      sculpting();
      this.charge(model.credits);
      return model;
    } catch (error) {
      if (error instanceof ServiceError && error.credits) this.charge(error.credits);
      throw error;
    }
  }

  private charge(credits: number): void {
    this.usage.credits += credits;
    this.emitUsage();
  }

  private async showThumb(url: string | null): Promise<void> {
    if (!url || this.stopped) return;
    const png = await grab(url, this.f('meshy_thumb.png'), 20, this.signal).catch(() => null);
    if (png)
      this.emit({
        type: 'preview',
        png: png.toString('base64'),
        view: 'meshy',
        label: "Meshy's model is ready",
      });
  }

  /** Ends the current step and begins the next one. */
  private step(label: string | null, status?: string, meshy?: true): void {
    if (this.cur) this.emit({ type: 'step', ...this.cur, state: 'ok' });
    this.cur = label === null ? null : { n: ++this.stepNo, label, ...(meshy && { meshy }) };
    if (status) this.status(status);
    if (this.cur) this.emit({ type: 'step', ...this.cur, state: 'running' });
  }
}
