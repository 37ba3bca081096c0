/*
 * Builds an unlit three.js material and patches its shaders just before they are compiled. The
 * vertex shader works out the light for both sides of the surface, and the fragment shader picks a
 * side and multiplies the color by it.
 */
import { MeshBasicMaterial, type MeshBasicMaterialParameters } from 'three';
import { LAMP } from './light.js';

const float = (value: number) => value.toFixed(4);

/**
 * The light of the room, for computers without a graphics card. It is computed for each vertex instead of each pixel.
 * That takes a third of the time of three.js's simplest lit material, and still shows highlights.
 */
export function softMaterial(
  look: MeshBasicMaterialParameters,
  rough: number,
  glow: boolean,
): MeshBasicMaterial {
  const material = new MeshBasicMaterial(look);
  material.onBeforeCompile = (shader) => {
    // A `rough` of 0 gives 0.32, 0.75 gives 0.04 and 1 gives no highlight; above 1 the power would
    // be NaN.
    shader.uniforms.gloss = { value: 0.32 * (1 - rough) ** 1.5 };
    shader.uniforms.glow = { value: glow ? 0.55 : 0 };
    // `replace` does nothing if three.js lacks the include line. Multiplying by `viewMatrix` from
    // the left turns the normal from view space back to world space, which LAMP uses.
    shader.vertexShader = shader.vertexShader
      .replace(
        '#include <common>',
        `#include <common>
        varying vec4 front; varying vec4 back; uniform float gloss; uniform float glow;
        const vec3 LAMP = vec3(${LAMP.map(float).join()});
        vec3 lit(vec3 n) {
          float up = .5 + .5 * n.z;
          float key = max(0., dot(n, LAMP) * .88 + .12);
          return mix(vec3(.4, .36, .31), vec3(.72, .71, .7), up * up * (3. - 2. * up)) + vec3(.5, .465, .405) * key + glow;
        }`,
      )
      .replace(
        '#include <worldpos_vertex>',
        `#include <worldpos_vertex>
        vec3 n = normalize((vec4(normalMatrix * normal, 0.) * viewMatrix).xyz);
        vec3 eye = normalize(cameraPosition - (modelMatrix * vec4(transformed, 1.)).xyz);
        float shine = pow(max(0., dot(n, normalize(LAMP + eye))), 18.) + .35 * pow(1. - max(0., dot(n, eye)), 4.) * (.5 + .5 * n.z);
        front = vec4(lit(n), shine * gloss);
        // A few triangles of a simplified model face the wrong way, but their normals are right.
        back = vec4(lit(-n), dot(n, eye));`,
      );
    // This has to come before `opaque_fragment`, which writes `outgoingLight` to the pixel. Only
    // the front gets the highlight.
    shader.fragmentShader = shader.fragmentShader
      .replace('#include <common>', '#include <common>\nvarying vec4 front; varying vec4 back;')
      .replace(
        '#include <opaque_fragment>',
        `outgoingLight = gl_FrontFacing || back.a > 0. ? outgoingLight * front.rgb + front.a : outgoingLight * back.rgb;
        #include <opaque_fragment>`,
      );
  };
  return material;
}
