// The corners of a copy or a filter's pass, which lie in clip space already.
//   COORDINATES   2 or 8 sets

in vec4 POSITION0, TEXCOORD0, TEXCOORD1, TEXCOORD2, TEXCOORD3, TEXCOORD4, TEXCOORD5, TEXCOORD6, TEXCOORD7;

void main() {
    gl_Position = vec4(POSITION0.xy, 0.0, 1.0);
    vTexCoord0 = TEXCOORD0;
    vTexCoord1 = TEXCOORD1;
#if COORDINATES == 8
    vTexCoord2 = TEXCOORD2;
    vTexCoord3 = TEXCOORD3;
    vTexCoord4 = TEXCOORD4;
    vTexCoord5 = TEXCOORD5;
    vTexCoord6 = TEXCOORD6;
    vTexCoord7 = TEXCOORD7;
#endif
}
