/*
 * Checks the number, vector and matrix functions against results worked out by hand, mostly at the
 * places where a number overflows, is cut or can't be divided. Exact comparison is used where the
 * result must be exact, and ExpectNear, with a tolerance of 1e-6, for matrices that went through
 * rounding. BuildSineTable and SetMathScreenSize set state that later calls in the same test read,
 * so they come first there.
 */
#include "QzMath.h"

#include <gtest/gtest.h>

#include <climits>
#include <numbers>

#include "QzBaseFunctions.h"

namespace {

using namespace qz;

template <class Matrix>
void ExpectNear(const Matrix& actual, const Matrix& expected) {
    // A failure prints row and column side by side: i = 6 gives "12".
    for (int i = 0; i < 16; ++i) EXPECT_NEAR(actual[i / 4][i % 4], expected[i / 4][i % 4], 1e-6) << i / 4 << i % 4;
}

TEST(Math, TruncatesAndMultipliesExactly) {
    EXPECT_EQ(TruncateToInt(-1.5), -1);
    EXPECT_EQ(TruncateToInt(2147483647.9), INT_MAX);
    // One more than INT_MAX doesn't fit, and the answer is INT_MIN, as for NaN.
    EXPECT_EQ(TruncateToInt(2147483648.0), INT_MIN);
    EXPECT_EQ(TruncateToInt(std::nanf("")), INT_MIN);
    // With q = UINT64_MAX / 4, the number is 4q + 3, and (4q + 3) * 3 / 4 = 3q + 2. The product in
    // between needs more than 64 bits.
    EXPECT_EQ(MultiplyDivide(UINT64_MAX, 3, 4), UINT64_MAX / 4 * 3 + 2);
    EXPECT_EQ(MultiplyDivide(1, 1, 0), 0u);
}

TEST(Math, WorksOnWideNumbersFoursAndBytes) {
    EXPECT_TRUE(Multiply64To128(UINT64_MAX, UINT64_MAX) == (Uint128{UINT64_MAX - 1} << 64 | 1));
    // 2^64 is 3q + 1, so its quotient equals that of UINT64_MAX. A quotient beyond 64 bits, as
    // 2^65 / 1, gives 0, just like a division by zero.
    EXPECT_EQ(Divide128By64(Uint128{1} << 64, 3), UINT64_MAX / 3);
    EXPECT_EQ(Divide128By64(Uint128{1} << 65, 1), 0u);
    EXPECT_EQ(Divide128By64(1, 0), 0u);
    EXPECT_EQ(FloatsToInts4({-1.5f, -0.5f, 0.5f, 1.5f}), (std::array{-1, 0, 0, 1}));
    // 16777217 is 2^24 + 1, which a float can't hold: it would come out changed if the doubles
    // passed through floats.
    EXPECT_EQ(DoublesToInts4({-2.9, 1e10, 16777217, 0}), (std::array{-2, INT_MIN, 16777217, 0}));
    // The sign is the reverse of memcmp's: -1 when the first is greater. Bytes count as unsigned,
    // so 0xFF is above 1.
    EXPECT_EQ(CompareBytes("a\xFF", "a\1", 2), -1);
    EXPECT_EQ(CompareBytes("a\1", "a\2", 2), 1);
    EXPECT_EQ(CompareBytes("a\1", "a\2", 1), 0);
    EXPECT_EQ(CompareBytes(nullptr, nullptr, 0), 0);
}

TEST(Math, SineTableSpansOneTurn) {
    BuildSineTable();
    EXPECT_EQ(sineTable[0], 0);
    EXPECT_EQ(sineTable[16384], 1);
    // A turn has 65536 steps. Half a turn isn't quite 0, because pi as a float is a little too
    // large.
    EXPECT_NEAR(sineTable[32768], -8.7e-8, 1e-9);
    EXPECT_EQ(sineTable[49152], -1);
    const auto [sine, cosine] = SinCosFloat(0);
    EXPECT_EQ(sine, 0);
    EXPECT_EQ(cosine, 1);
}

TEST(Math, InvertsWhatHasAnInverse) {
    const MatrixD matrix{{{2, 1, 0, 3}, {0, -1, 4, 1}, {5, 0, 1, 2}, {1, 7, 0, 1}}};
    const auto inverse = InvertMatrix(matrix);
    ASSERT_TRUE(inverse);
    ExpectNear(MultiplyMatrices(matrix, *inverse), identityMatrixD);
    // The determinant is 5e-8, which counts as zero.
    EXPECT_FALSE(InvertMatrix(Matrix{{{5e-8f, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}}));
}

TEST(Math, BuildsTheCamera) {
    MatrixD view = identityMatrixD;
    // Seen from z = -10, the origin lies 10 ahead. Translation stands in the last row, as vectors
    // are multiplied from the left.
    view[3][2] = 10;
    ExpectNear(BuildLookAtMatrixD({0, 0, -10}, {0, 0, 0}, {0, 1, 0}), view);

    SetMathScreenSize(640, 320);
    // The -1 takes the aspect from the screen size: half of 90 degrees has cotangent 1, and x gets
    // 1 * 320 / 640 = 0.5. Depth is scaled by 101 / (101 - 1) = 1.01.
    const auto perspective = BuildPerspectiveFovMatrixD(std::numbers::pi / 2, 1, 101, -1);
    ASSERT_TRUE(perspective);
    ExpectNear(*perspective, {{{0.5, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1.01, 1}, {0, 0, -1.01, 0}}});
    EXPECT_FALSE(BuildPerspectiveFovMatrixD(std::numbers::pi / 2, 1, 1, -1));
    EXPECT_FALSE(BuildPerspectiveFovMatrixD(0, 1, 101, -1));

    // A height of 480 at 0.75 makes a width of 640. Depth 100 to 200 becomes 0 to 1: scale 1 /
    // 100, offset -100 / 100.
    const auto ortho = BuildOrthoMatrixD(480, 100, 200, 0.75);
    ASSERT_TRUE(ortho);
    ExpectNear(*ortho, {{{2.0 / 640, 0, 0, 0}, {0, 2.0 / 480, 0, 0}, {0, 0, 0.01, 0}, {0, 0, -1, 1}}});

    const Vector4D corner = TransformVector4D({-1, 1, 0, 1}, BuildViewportMatrixD(320, 240, 640, 480));
    EXPECT_EQ(corner.x, 0);
    EXPECT_EQ(corner.y, 0);
}

TEST(Math, AnswersForVectorsNextToNothing) {
    // So short a vector counts as having no length, and -1 in each part tells the caller that it
    // has no direction.
    EXPECT_EQ(NormalizeVector({1e-4f, 0, 0}), (Vector{-1, -1, -1}));
    EXPECT_EQ(VectorLength({1e-4f, 0, 0}), 0);
    EXPECT_EQ(NormalizePlaneD({1, 2, 3}, {0, 0, 0}), (PlaneD{-1, -1, -1, -1}));
    // The last number is minus the dot product of point and unit normal: -(2 * 1) = -2.
    EXPECT_EQ(NormalizePlaneD({1, 2, 3}, {0, 5, 0}), (PlaneD{0, 1, 0, -2}));
}

}  // namespace
