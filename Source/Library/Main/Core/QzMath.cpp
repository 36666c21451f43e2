/*
 * Computes with vectors, planes and 4x4 matrices, mostly through templates shared by float and
 * double, which the public functions wrap. View, projection and viewport matrices are meant to be
 * multiplied in that order and applied with TransformVector4D, after which the caller divides by
 * w. The sine table and the screen size are the changing state here, and neither has a lock.
 * Degenerate input ends in a -1 marker, an empty optional or numbers that aren't finite, depending
 * on the function.
 */
#include "QzMath.h"

#include <numbers>

namespace qz {

namespace {

// Below these, a number counts as 0.
constexpr double smallestDeterminant = 1e-7;
// Compared with the square, so the limit for the length itself is about 0.000316.
constexpr float smallestSquaredLength = 1e-7f;
constexpr double smallestSquaredNormal = 1e-9;
constexpr double smallestDepthRange = 1e-4;
constexpr double smallestSine = 1e-4;

int screenWidth = 0, screenHeight = 0;

// Zero is used as given. On a 1920 x 1080 screen a negative aspect becomes 0.5625, and before a
// size is set it becomes 0.75.
double AspectOf(double aspect) {
    if (aspect >= 0) return aspect;
    return screenWidth != 0 && screenHeight != 0 ? static_cast<double>(screenHeight) / screenWidth : 0.75;
}

template <class Number>
Matrix4x4<Number> Multiply(const Matrix4x4<Number>& a, const Matrix4x4<Number>& b) {
    // The elements start at 0 through the struct's initialiser, which the summing below relies on.
    Matrix4x4<Number> product;
    for (int row = 0; row < 4; ++row) {
        for (int column = 0; column < 4; ++column) {
            for (int k = 0; k < 4; ++k) product[row][column] += a[row][k] * b[k][column];
        }
    }
    return product;
}

// The determinant of what is left without one row and one column, with its sign.
template <class Number>
Number Cofactor(const Matrix4x4<Number>& matrix, int row, int column) {
    // The indices wrap around, so row 1 leaves rows 2, 3, 0. That is an even rearrangement of 0,
    // 2, 3 and keeps the minor's sign, so only the chessboard sign is added at the end.
    const Number* a = matrix[(row + 1) & 3];
    const Number* b = matrix[(row + 2) & 3];
    const Number* c = matrix[(row + 3) & 3];
    const int x = (column + 1) & 3, y = (column + 2) & 3, z = (column + 3) & 3;
    const Number minor =
        a[x] * (b[y] * c[z] - b[z] * c[y]) + a[y] * (b[z] * c[x] - b[x] * c[z]) + a[z] * (b[x] * c[y] - b[y] * c[x]);
    return (row + column) & 1 ? -minor : minor;
}

template <class Number>
std::optional<Matrix4x4<Number>> Invert(const Matrix4x4<Number>& matrix) {
    Number determinant = 0;
    for (int column = 0; column < 4; ++column) determinant += matrix[0][column] * Cofactor(matrix, 0, column);
    // The limit is absolute, not relative to the elements: a uniform scale of 0.004 has the
    // determinant 6.4e-8 and counts as not invertible.
    if (std::abs(determinant) < static_cast<Number>(smallestDeterminant)) return std::nullopt;
    Matrix4x4<Number> inverse;
    for (int row = 0; row < 4; ++row) {
        // Row and column are swapped on purpose, as the inverse is the transposed matrix of
        // cofactors divided by the determinant.
        for (int column = 0; column < 4; ++column) inverse[row][column] = Cofactor(matrix, column, row) / determinant;
    }
    return inverse;
}

template <class To, class From>
To Convert(const From& matrix) {
    To converted;
    for (int row = 0; row < 4; ++row) {
        for (int column = 0; column < 4; ++column) {
            converted[row][column] =
                static_cast<std::remove_reference_t<decltype(converted[0][0])>>(matrix[row][column]);
        }
    }
    return converted;
}

}  // namespace

float sineTable[sineTableSize];

int BuildSineTable() {
    // The angle in single precision, step by step: the table's last digits depend on it.
    for (int i = 0; i < sineTableSize; ++i) {
        // The factor 1 / 65536 is a power of two and exact, so rounding comes from pi alone. Index
        // 16384 gives a quarter turn and a sine of 1.
        const float angle = static_cast<float>(i) * std::numbers::pi_v<float> * 2.0f * (1.0f / sineTableSize);
        sineTable[i] = static_cast<float>(std::sin(static_cast<double>(angle)));
    }
    return 0;
}

float VectorLength(const Vector& vector) {
    const float square = DotProduct(vector, vector);
    // Returns exactly 0 below the limit, so NormalizeVector can compare with == before it divides.
    return square < smallestSquaredLength ? 0.0f : std::sqrt(square);
}

Vector NormalizeVector(const Vector& vector) {
    const float length = VectorLength(vector);
    // No unit vector has these components, so a caller can tell the marker from a result.
    if (length == 0) return {-1, -1, -1};
    return {vector.x / length, vector.y / length, vector.z / length};
}

VectorD NormalizeVectorD(const VectorD& vector) {
    const double length = std::sqrt(DotProduct(vector, vector));
    return {vector.x / length, vector.y / length, vector.z / length};
}

PlaneD NormalizePlaneD(const VectorD& point, const VectorD& normal) {
    // Must come before NormalizeVectorD, which divides without a check.
    if (DotProduct(normal, normal) < smallestSquaredNormal) return {-1, -1, -1, -1};
    const VectorD unit = NormalizeVectorD(normal);
    // For the point (0, 5, 0) and the normal (0, 2, 0) the plane is (0, 1, 0, -5).
    return {unit.x, unit.y, unit.z, -DotProduct(unit, point)};
}

Matrix MatrixDoubleToFloat(const MatrixD& matrix) { return Convert<Matrix>(matrix); }
MatrixD MatrixFloatToDouble(const Matrix& matrix) { return Convert<MatrixD>(matrix); }

Matrix MultiplyMatrices(const Matrix& a, const Matrix& b) { return Multiply(a, b); }
MatrixD MultiplyMatrices(const MatrixD& a, const MatrixD& b) { return Multiply(a, b); }

Matrix TransposeMatrix(const Matrix& matrix) {
    Matrix transposed;
    for (int row = 0; row < 4; ++row) {
        for (int column = 0; column < 4; ++column) transposed[row][column] = matrix[column][row];
    }
    return transposed;
}

std::optional<Matrix> InvertMatrix(const Matrix& matrix) { return Invert(matrix); }
std::optional<MatrixD> InvertMatrix(const MatrixD& matrix) { return Invert(matrix); }

MatrixD BuildLookAtMatrixD(const VectorD& eye, const VectorD& target, const VectorD& up) {
    // The lengths don't matter yet, because each axis is normalised below. With the eye at (0, 0,
    // -5), the target at the origin and y up, the side is (5, 0, 0), along +x.
    const VectorD direction = target - eye, side = CrossProduct(up, direction);
    const VectorD x = NormalizeVectorD(side), y = NormalizeVectorD(CrossProduct(direction, side)),
                  z = NormalizeVectorD(direction);
    // The axes stand in columns, which undoes the camera's rotation, and the last row brings the
    // eye to the origin. In the example above the target lands at depth 5.
    return {{{x.x, y.x, z.x, 0},
             {x.y, y.y, z.y, 0},
             {x.z, y.z, z.z, 0},
             {-DotProduct(x, eye), -DotProduct(y, eye), -DotProduct(z, eye), 1}}};
}

std::optional<MatrixD> BuildOrthoMatrixD(double height, double near, double far, double aspect) {
    if (std::abs(far - near) < smallestDepthRange) return std::nullopt;
    // The width follows from height / aspect: 480 / 0.75 = 640. With near 10 and far 110, a depth
    // of 110 gives 1.1 - 0.1 = 1.
    return MatrixD{{{2 / (height / AspectOf(aspect)), 0, 0, 0},
                    {0, 2 / height, 0, 0},
                    {0, 0, 1 / (far - near), 0},
                    {0, 0, near / (near - far), 1}}};
}

std::optional<MatrixD> BuildPerspectiveFovMatrixD(double fieldOfView, double near, double far, double aspect) {
    const auto [sine, cosine] = SinCosDouble(fieldOfView / 2);
    if (std::abs(far - near) < smallestDepthRange || std::abs(sine) < smallestSine) return std::nullopt;
    // The angle is the vertical one, as y gets the plain cotangent: 90 degrees give a scale of 1.
    // The 1 in row 2 copies z into w. With near 1 and far 101, z = 101 gives 101 / 101 = 1 after
    // the division.
    const double scale = cosine / sine, depth = far / (far - near);
    return MatrixD{{{scale * AspectOf(aspect), 0, 0, 0}, {0, scale, 0, 0}, {0, 0, depth, 1}, {0, 0, -depth * near, 0}}};
}

void SetMathScreenSize(int width, int height) {
    screenWidth = width;
    screenHeight = height;
}

MatrixD BuildViewportMatrixD(double centerX, double centerY, double width, double height) {
    // The negative y scale turns the picture over: around (320, 240) with 640 x 480, the projected
    // point (-1, 1) lands at (0, 0).
    return {{{width * 0.5, 0, 0, 0}, {0, height * -0.5, 0, 0}, {0, 0, 1, 0}, {centerX, centerY, 0, 1}}};
}

// Takes w as 1 and ignores the matrix's last column, so it doesn't suit a perspective projection.
Vector TransformVector(const Vector& vector, const Matrix& matrix) {
    const Vector turned = TransformVectorRotScale(vector, matrix);
    return {turned.x + matrix[3][0], turned.y + matrix[3][1], turned.z + matrix[3][2]};
}

Vector TransformVectorRotScale(const Vector& vector, const Matrix& matrix) {
    const auto column = [&](int i) {
        return vector.x * matrix[0][i] + vector.y * matrix[1][i] + vector.z * matrix[2][i];
    };
    return {column(0), column(1), column(2)};
}

Vector4D TransformVector4D(const Vector4D& vector, const MatrixD& matrix) {
    const auto column = [&](int i) {
        return vector.x * matrix[0][i] + vector.y * matrix[1][i] + vector.z * matrix[2][i] + vector.w * matrix[3][i];
    };
    return {column(0), column(1), column(2), column(3)};
}

}  // namespace qz
