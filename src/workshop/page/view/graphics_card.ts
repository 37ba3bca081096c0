/** Whether 3D is drawn without a graphics card. The view then needs a simpler look to turn smoothly. */
export function softwareOnly(): boolean {
  const wanted = localStorage.getItem('plm.look');
  if (wanted) return wanted === 'light';
  const gl = document.createElement('canvas').getContext('webgl2');
  if (!gl) return true;
  const info = gl.getExtension('WEBGL_debug_renderer_info');
  const name = String(gl.getParameter(info ? info.UNMASKED_RENDERER_WEBGL : gl.RENDERER));
  gl.getExtension('WEBGL_lose_context')?.loseContext();
  return /swiftshader|llvmpipe|software|basic render/i.test(name);
}
