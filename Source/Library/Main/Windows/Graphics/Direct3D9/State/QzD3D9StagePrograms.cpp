/*
 * Describes as constant tables how the texture stages of the fixed pipeline compute colour and
 * alpha, and picks the program for a draw. A small notation builds the stage operations at compile
 * time, `programs` lists the distinct programs, and `programOf` maps a choice to a number in that
 * list, so that many choices can share one entry. The functions at the end return references into
 * these tables, which stay valid for the whole run. The programs hold no colours: the factor they
 * refer to has to be set on the device separately.
 */
#include "QzD3D9StagePrograms.h"

#include <algorithm>
#include <initializer_list>

#include "d3d9types.h"

namespace qz {

namespace {

// The notation of the tables. Arguments: texture, diffuse, current, factor and specular; ~ takes the complement, and Da
// is the diffuse alpha in all channels.
struct Argument {
    // A D3DTA value, with modifier bits added where the notation asks for them. T is 2, and ~T is
    // 0x12 with the complement bit 0x10.
    int16_t code;
    // Sets the bit and doesn't toggle it, so a second ~ would not undo the first. The complement
    // of a channel at 0.3 is 0.7.
    constexpr Argument operator~() const { return {static_cast<int16_t>(code | win::D3DTA_COMPLEMENT)}; }
};
// T is the texture bound to the stage where it stands, so T in two stages of a program can mean
// two textures. C is the result of the stage before; in the first stage Direct3D gives the diffuse
// colour for it. F is the render state D3DRS_TEXTUREFACTOR, whose value decides what programs such
// as 6, 8 and 22 yield.
constexpr Argument T{win::D3DTA_TEXTURE}, D{win::D3DTA_DIFFUSE}, C{win::D3DTA_CURRENT}, F{win::D3DTA_TFACTOR};
constexpr Argument S{win::D3DTA_SPECULAR}, Da{win::D3DTA_DIFFUSE | win::D3DTA_ALPHAREPLICATE};

// An operation that reads both arguments. Calling one of the constants below with them makes the
// step, so that a row of the table reads like a formula.
struct Binary {
    int16_t operation;
    // The order of the arguments is kept. It makes no difference to Mul and Add, but Sub(C, T) is
    // C minus T, and the blends weigh the first argument by the alpha.
    constexpr D3D9StageOperation operator()(Argument first, Argument second) const {
        return {operation, first.code, second.code};
    }
};
// The second argument keeps its default, which the device doesn't read for this operation.
constexpr D3D9StageOperation Arg1(Argument only) { return {.operation = win::D3DTOP_SELECTARG1, .first = only.code}; }
// The value has to go into the second place here, because SELECTARG2 reads that one. Arg1(D) and
// Arg2(D) yield the same colour.
constexpr D3D9StageOperation Arg2(Argument only) { return {.operation = win::D3DTOP_SELECTARG2, .second = only.code}; }
// Mul4 multiplies the product by four: 0.5 and 0.3 give 0.6, where Mul gives 0.15. The tables use
// it for colours, while the alpha beside it is formed without that gain.
constexpr Binary Mul{win::D3DTOP_MODULATE}, Mul4{win::D3DTOP_MODULATE4X};
constexpr Binary Add{win::D3DTOP_ADD}, Sub{win::D3DTOP_SUBTRACT};
// The first argument as far as the alpha of the factor, the current or the diffuse colour says, else the second.
constexpr Binary MixF{win::D3DTOP_BLENDFACTORALPHA}, MixC{win::D3DTOP_BLENDCURRENTALPHA};
// Used where there is no texture: MixD(D, F) at a diffuse alpha of 0.25 makes 0.8 and a factor of
// 1 into 0.95. The textured programs of that colour kind use MixC in a second stage instead, so
// that the alpha that the first stage formed is the weight.
constexpr Binary MixD{win::D3DTOP_BLENDDIFFUSEALPHA};

// Each stage is {colour, alpha, set of coordinates}.
struct Program : D3D9StageProgram {
    // Takes a row without a separate count. An empty row, such as program 28, gives a count of 0.
    // The type adds no data to its base, so the functions below can return a row as
    // D3D9StageProgram.
    constexpr Program(std::initializer_list<D3D9StageStep> steps) {
        // The tables are constexpr, so a row with more steps than `stages` can hold fails to
        // compile.
        std::ranges::copy(steps, stages.begin());
        // Entries of `stages` from this number on are not part of the program and keep their
        // defaults.
        count = static_cast<int>(steps.size());
    }
};

// clang-format off
constexpr Program programs[] = {
    /*  0 */ {{Arg1(T), Arg2(D), 0}},
    /*  1 */ {{Arg1(T), Arg1(T), 0}},
    /*  2 */ {{Arg1(T), Mul(T, D), 0}},
    /*  3 */ {{Mul(T, D), Arg2(D), 0}},
    /*  4 */ {{Mul(T, D), Arg1(T), 0}},
    /*  5 */ {{Mul(T, D), Mul(T, D), 0}},
    /*  6 */ {{Arg1(T), Arg1(T), 0}, {MixF(C, T), MixF(C, T), 1}},
    /*  7 */ {{Arg1(T), Arg1(T), 0}, {MixF(C, T), MixF(C, T), 1}, {Mul(C, D), Mul(C, D), 0}},
    /*  8 */ {{Arg2(D), Add(T, F), 0}, {Arg1(T), Mul(C, D), 1}},
    /*  9 */ {{Arg2(D), Add(T, F), 0}, {Arg1(C), Mul(S, C), 1}, {Arg1(T), Mul(T, C), 1}},
    /* 10 */ {{Arg2(D), Add(T, F), 0}, {Arg1(T), Mul(T, C), 1}},
    /* 11 */ {{Arg2(D), Add(T, F), 0}, {Arg1(T), Mul(D, C), 1}},
    /* 12 */ {{Arg2(D), Add(T, F), 0}, {Arg1(C), Mul(S, C), 1}, {Arg1(T), Mul(T, C), 1}, {Arg1(C), Mul(D, C), 0}},
    /* 13 */ {{Arg2(D), Add(T, F), 0}, {Arg1(T), Mul(T, C), 1}, {Arg1(C), Mul(D, C), 1}},
    /* 14 */ {{Arg2(D), Add(T, F), 0}, {Mul(T, D), Mul(C, D), 1}},
    /* 15 */ {{Arg2(D), Add(T, F), 0}, {Arg1(C), Mul(S, C), 1}, {Mul(T, D), Mul(T, C), 1}},
    /* 16 */ {{Arg2(D), Add(T, F), 0}, {Mul(T, D), Mul(T, C), 1}},
    /* 17 */ {{Arg2(D), Add(T, F), 0}, {Mul(T, D), Mul(D, C), 1}},
    /* 18 */ {{Arg2(D), Add(T, F), 0}, {Arg1(C), Mul(S, C), 1}, {Mul(T, D), Mul(T, C), 1}, {Arg1(C), Mul(D, C), 0}},
    /* 19 */ {{Arg2(D), Add(T, F), 0}, {Mul(T, D), Mul(T, C), 1}, {Arg1(C), Mul(D, C), 1}},
    /* 20 */ {{Arg1(T), Arg1(T), 1}, {Arg1(C), Mul(C, T), 0}},
    /* 21 */ {{Arg1(T), Arg1(T), 1}, {Arg1(C), Mul(C, T), 0}, {Mul(C, D), Mul(C, D), 0}},
    /* 22 */ {{Arg1(T), Arg2(D), 0}, {MixC(C, F), Arg1(C), 1}},
    /* 23 */ {{Arg1(T), Arg1(T), 0}, {MixC(C, F), Arg1(C), 1}},
    /* 24 */ {{Arg1(T), Mul(T, D), 0}, {MixC(C, F), Arg1(C), 1}},
    /* 25 */ {{Mul(T, D), Arg2(D), 0}, {MixC(C, F), Arg1(C), 1}},
    /* 26 */ {{Mul(T, D), Arg1(T), 0}, {MixC(C, F), Arg1(C), 1}},
    /* 27 */ {{Mul(T, D), Mul(T, D), 0}, {MixC(C, F), Arg1(C), 1}},
    /* 28 */ {},
    /* 29 */ {{Arg1(~T), Arg2(D), 0}},
    /* 30 */ {{Arg1(~T), Arg1(T), 0}},
    /* 31 */ {{Arg1(~T), Mul(T, D), 0}},
    /* 32 */ {{Mul(~T, D), Arg2(D), 0}},
    /* 33 */ {{Mul(~T, D), Arg1(T), 0}},
    /* 34 */ {{Mul(~T, D), Mul(T, D), 0}},
    /* 35 */ {{Arg1(T), Arg1(T), 0}, {MixF(C, T), MixF(C, T), 1}, {Mul(~C, D), Mul(C, D), 0}},
    /* 36 */ {{Arg2(D), Add(T, F), 0}, {Arg1(~T), Mul(D, C), 1}},
    /* 37 */ {{Arg2(D), Add(T, F), 0}, {Arg1(C), Mul(S, C), 1}, {Arg1(~T), Mul(T, C), 1}},
    /* 38 */ {{Arg2(D), Add(T, F), 0}, {Arg1(~T), Mul(T, C), 1}},
    /* 39 */ {{Arg2(D), Add(T, F), 0}, {Arg1(C), Mul(S, C), 1}, {Arg1(~T), Mul(T, C), 1}, {Arg1(C), Mul(D, C), 0}},
    /* 40 */ {{Arg2(D), Add(T, F), 0}, {Arg1(~T), Mul(T, C), 1}, {Arg1(C), Mul(D, C), 1}},
    /* 41 */ {{Arg2(D), Add(T, F), 0}, {Mul(~T, D), Mul(C, D), 1}},
    /* 42 */ {{Arg2(D), Add(T, F), 0}, {Arg1(C), Mul(S, C), 1}, {Mul(~T, D), Mul(T, C), 1}},
    /* 43 */ {{Arg2(D), Add(T, F), 0}, {Mul(~T, D), Mul(T, C), 1}},
    /* 44 */ {{Arg2(D), Add(T, F), 0}, {Mul(~T, D), Mul(D, C), 1}},
    /* 45 */ {{Arg2(D), Add(T, F), 0}, {Arg1(C), Mul(S, C), 1}, {Mul(~T, D), Mul(T, C), 1}, {Arg1(C), Mul(D, C), 0}},
    /* 46 */ {{Arg2(D), Add(T, F), 0}, {Mul(~T, D), Mul(T, C), 1}, {Arg1(C), Mul(D, C), 1}},
    /* 47 */ {{Arg1(T), Arg1(T), 0}, {Arg1(C), Mul(C, T), 1}, {Mul(~C, D), Mul(C, D), 0}},
    /* 48 */ {{Mul4(T, D), Arg2(D), 0}},
    /* 49 */ {{Mul4(T, D), Arg1(T), 0}},
    /* 50 */ {{Mul4(T, D), Mul(T, D), 0}},
    /* 51 */ {{Arg1(T), Arg1(T), 1}, {Sub(C, T), Sub(C, T), 0}, {Mul(C, F), Mul(C, F), 0},
              {Add(C, T), Add(C, T), 0}, {Mul4(C, D), Mul(C, D), 0}},
    /* 52 */ {{Arg2(D), Add(T, F), 0}, {Mul4(T, D), Mul(C, D), 1}},
    /* 53 */ {{Arg2(D), Add(T, F), 0}, {Arg1(C), Mul(S, C), 1}, {Mul4(T, D), Mul(T, C), 1}},
    /* 54 */ {{Arg2(D), Add(T, F), 0}, {Mul4(T, D), Mul(T, C), 1}},
    /* 55 */ {{Arg2(D), Add(T, F), 0}, {Mul4(T, D), Mul(D, C), 1}},
    /* 56 */ {{Arg2(D), Add(T, F), 0}, {Arg1(C), Mul(S, C), 1}, {Mul4(T, D), Mul(T, C), 1}, {Arg1(C), Mul(D, C), 0}},
    /* 57 */ {{Arg2(D), Add(T, F), 0}, {Mul4(T, D), Mul(T, C), 1}, {Arg1(C), Mul(D, C), 1}},
    /* 58 */ {{Arg1(T), Arg1(T), 0}, {Mul4(C, D), Mul(C, T), 1}},
    /* 59 */ {{Arg1(T), Arg1(T), 0}, {Arg1(C), Mul(C, T), 1}, {Mul4(C, D), Mul(C, D), 0}},
    /* 60 */ {{Mul(T, Da), Arg2(D), 0}},
    /* 61 */ {{Mul(T, Da), Mul(T, D), 0}},
    /* 62 */ {{Mul(T, D), Arg2(D), 0}, {Mul(C, Da), Arg1(C), 0}},
    /* 63 */ {{Mul(T, D), Mul(T, D), 0}, {Mul(C, Da), Arg1(C), 0}},
    /* 64 */ {{Arg1(T), Arg1(T), 0}, {MixF(C, T), MixF(C, T), 1}, {Mul(C, Da), Mul(C, D), 0}},
    /* 65 */ {{Arg1(T), Arg1(T), 0}, {MixF(C, T), MixF(C, T), 1}, {Mul(C, D), Mul(C, D), 0}, {Mul(C, Da), Arg1(C), 0}},
    /* 66 */ {{Arg2(D), Add(T, F), 0}, {Mul(T, Da), Mul(D, C), 1}},
    /* 67 */ {{Arg2(D), Add(T, F), 0}, {Arg1(C), Mul(S, C), 1}, {Mul(T, Da), Mul(T, C), 1}, {Arg1(C), Mul(D, C), 0}},
    /* 68 */ {{Arg2(D), Add(T, F), 0}, {Mul(T, Da), Mul(T, C), 1}, {Arg1(C), Mul(D, C), 1}},
    /* 69 */ {{Arg2(D), Add(T, F), 0}, {Mul(T, D), Mul(D, C), 1}, {Mul(C, Da), Arg1(C), 0}},
    /* 70 */ {{Arg2(D), Add(T, F), 0}, {Arg1(C), Mul(S, C), 1}, {Mul(T, D), Mul(T, C), 1}, {Mul(C, Da), Mul(D, C), 0}},
    /* 71 */ {{Arg2(D), Add(T, F), 0}, {Mul(T, D), Mul(T, C), 1}, {Mul(C, Da), Mul(D, C), 1}},
    /* 72 */ {{Mul(T, Da), Arg1(T), 1}, {Arg1(C), Mul(C, T), 0}, {Mul(C, D), Mul(C, D), 0}},
    /* 73 */ {{Mul(~T, Da), Arg2(D), 0}},
    /* 74 */ {{Mul(~T, Da), Mul(T, D), 0}},
    /* 75 */ {{Mul(~T, D), Arg2(D), 0}, {Mul(C, Da), Arg1(C), 0}},
    /* 76 */ {{Mul(~T, D), Mul(T, D), 0}, {Mul(C, Da), Arg1(C), 0}},
    /* 77 */ {{Arg1(T), Arg1(T), 0}, {MixF(C, T), MixF(C, T), 1}, {Mul(~C, Da), Mul(C, D), 0}},
    /* 78 */ {{Arg1(T), Arg1(T), 0}, {MixF(C, T), MixF(C, T), 1}, {Mul(~C, D), Mul(C, D), 0}, {Mul(C, Da), Arg1(C), 0}},
    /* 79 */ {{Arg2(D), Add(T, F), 0}, {Mul(~T, Da), Mul(D, C), 1}},
    /* 80 */ {{Arg2(D), Add(T, F), 0}, {Arg1(C), Mul(S, C), 1}, {Mul(~T, Da), Mul(T, C), 1}, {Arg1(C), Mul(D, C), 0}},
    /* 81 */ {{Arg2(D), Add(T, F), 0}, {Mul(~T, Da), Mul(T, C), 1}, {Arg1(C), Mul(D, C), 1}},
    /* 82 */ {{Arg2(D), Add(T, F), 0}, {Mul(~T, D), Mul(D, C), 1}, {Mul(C, Da), Arg1(C), 0}},
    /* 83 */ {{Arg2(D), Add(T, F), 0}, {Arg1(C), Mul(S, C), 1}, {Mul(~T, D), Mul(T, C), 1}, {Mul(C, Da), Mul(D, C), 0}},
    /* 84 */ {{Arg2(D), Add(T, F), 0}, {Mul(~T, D), Mul(T, C), 1}, {Mul(C, Da), Mul(D, C), 1}},
    /* 85 */ {{Arg1(T), Arg1(T), 0}, {Arg1(C), Mul(C, T), 1}, {Mul(~C, D), Mul(C, D), 0}, {Mul(C, Da), Arg1(C), 0}},
    /* 86 */ {{Mul4(T, D), Arg2(D), 0}, {Mul(C, Da), Arg1(C), 0}},
    /* 87 */ {{Mul4(T, D), Mul(T, D), 0}, {Mul(C, Da), Arg1(C), 0}},
    /* 88 */ {{Arg1(T), Arg1(T), 1}, {Sub(C, T), Sub(C, T), 0}, {Mul(C, F), Mul(C, F), 0},
              {Add(C, T), Add(C, T), 0}, {Mul4(C, D), Mul(C, D), 0}, {Mul(C, Da), Arg1(C), 0}},
    /* 89 */ {{Arg2(D), Add(T, F), 0}, {Mul4(T, D), Mul(D, C), 1}, {Mul(C, Da), Arg1(C), 0}},
    /* 90 */ {{Arg2(D), Add(T, F), 0}, {Arg1(C), Mul(S, C), 1}, {Mul4(T, D), Mul(T, C), 1}, {Mul(C, Da), Mul(D, C), 0}},
    /* 91 */ {{Arg2(D), Add(T, F), 0}, {Mul4(T, D), Mul(T, C), 1}, {Mul(C, Da), Mul(D, C), 1}},
    /* 92 */ {{Arg1(T), Arg1(T), 0}, {Arg1(C), Mul(C, T), 1}, {Mul4(C, D), Mul(C, D), 0}, {Mul(C, Da), Arg1(C), 0}},
};

// By colour kind; then a line for each blend-graph slot; in it no modulation, of alpha, of colour, of both; and in each
// of those the three sources of alpha.
constexpr uint8_t programOf[7][4][4][3] = {
    {{{ 0,  1,  1}, { 0,  2,  2}, { 3,  4,  4}, { 3,  5,  5}},
     {{ 6,  6,  6}, { 7,  7,  7}, { 7,  7,  7}, { 7,  7,  7}},
     {{ 8,  9, 10}, {11, 12, 13}, {14, 15, 16}, {17, 18, 19}},
     {{20, 20, 20}, {21, 21, 21}, {21, 21, 21}, {21, 21, 21}}},
    {{{22, 23, 23}, {22, 24, 24}, {25, 26, 26}, {25, 27, 27}},
     {{28, 28, 28}, {28, 28, 28}, {28, 28, 28}, {28, 28, 28}},
     {{28, 28, 28}, {28, 28, 28}, {28, 28, 28}, {28, 28, 28}},
     {{28, 28, 28}, {28, 28, 28}, {28, 28, 28}, {28, 28, 28}}},
    {{{29, 30, 30}, {29, 31, 31}, {32, 33, 33}, {32, 34, 34}},
     {{35, 35, 35}, {35, 35, 35}, {35, 35, 35}, {35, 35, 35}},
     {{36, 37, 38}, {36, 39, 40}, {41, 42, 43}, {44, 45, 46}},
     {{47, 47, 47}, {47, 47, 47}, {47, 47, 47}, {47, 47, 47}}},
    {{{48, 49, 49}, {48, 50, 50}, {48, 49, 49}, {48, 50, 50}},
     {{51, 51, 51}, {51, 51, 51}, {51, 51, 51}, {51, 51, 51}},
     {{52, 53, 54}, {55, 56, 57}, {52, 53, 54}, {55, 56, 57}},
     {{58, 58, 58}, {59, 59, 59}, {59, 59, 59}, {59, 59, 59}}},
    {{{ 0,  1,  1}, {60, 61, 61}, { 3,  4,  4}, {62, 63, 63}},
     {{ 6,  6,  6}, {64, 64, 64}, { 7,  7,  7}, {65, 65, 65}},
     {{ 8,  9, 10}, {66, 67, 68}, {14, 15, 16}, {69, 70, 71}},
     {{20, 20, 20}, {72, 72, 72}, {21, 21, 21}, {72, 72, 72}}},
    {{{29, 30, 30}, {73, 74, 74}, {32, 33, 33}, {75, 76, 76}},
     {{35, 35, 35}, {77, 77, 77}, {35, 35, 35}, {78, 78, 78}},
     {{36, 37, 38}, {79, 80, 81}, {41, 42, 43}, {82, 83, 84}},
     {{47, 47, 47}, {85, 85, 85}, {47, 47, 47}, {85, 85, 85}}},
    {{{48, 49, 49}, {86, 87, 87}, {48, 49, 49}, {86, 87, 87}},
     {{51, 51, 51}, {88, 88, 88}, {51, 51, 51}, {88, 88, 88}},
     {{52, 53, 54}, {89, 90, 91}, {52, 53, 54}, {89, 90, 91}},
     {{58, 58, 58}, {92, 92, 92}, {59, 59, 59}, {92, 92, 92}}},
};

// By colour kind.
constexpr Program untexturedPrograms[] = {
    {{Arg2(D), Arg2(D), 0}},
    {{MixD(D, F), Arg2(D), 0}},
    {{Arg1(~D), Arg2(D), 0}},
    {{Mul4(D, F), Arg2(D), 0}},
    {{Mul(D, Da), Arg2(D), 0}},
    {{Mul(~D, Da), Arg2(D), 0}},
    {{Mul4(D, F), Arg2(D), 0}, {Mul(C, Da), Arg1(C), 0}},
};
// clang-format on

}  // namespace

// Goes from the choice to a program number and from there to the program. The fields index the
// tables unchecked, so the colour kind must be 0 to 6, the slot 0 to 3 and the alpha source 0 to
// 2. Kind 1 has no program for slots 1 to 3: it gets program 28 with no stages, which callers must
// expect.
const D3D9StageProgram& D3D9_GetStageProgram(const D3D9StageChoice& choice) {
    // Gives 0 for none, 1 for alpha, 2 for colour and 3 for both, the order of the groups in
    // `programOf`. Kinds 4, 5 and 6 share the programs of kinds 0, 2 and 3 as long as alpha
    // doesn't modulate; when it does, they have their own, which multiply the colour by Da.
    const int modulation = 2 * choice.modulatesColor + choice.modulatesAlpha;
    // Kind 4 in slot 0 with alpha modulation and the first alpha source reads
    // programOf[4][0][1][0], which is 60: the texture's colour times the diffuse alpha, with the
    // diffuse alpha as alpha. The alpha source makes no difference in slots 1 and 3, and its
    // second and third value differ in slot 2 alone.
    return programs[programOf[choice.colorKind][choice.blendGraphSlot][modulation]
                             [static_cast<int>(choice.alphaSource)]];
}

const D3D9StageProgram& D3D9_GetUntexturedStageProgram(int colorKind) { return untexturedPrograms[colorKind]; }

}  // namespace qz
