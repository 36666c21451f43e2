#pragma once

#include <cmath>
#include <cstdint>
#include <optional>

// Arithmetic that the standard library doesn't have, and 3D vectors and matrices as Direct3D uses them: row vectors on
// the left of a matrix, the view looking along +z, projected depth from 0 (near) to 1 (far).
namespace qz {

// a x b / c with an exact product, cut to 64 bits; 0 when c is 0.
constexpr uint64_t MultiplyDivide(uint64_t a, uint64_t b, uint64_t c) {
    return c == 0 ? 0 : static_cast<uint64_t>(static_cast<unsigned __int128>(a) * b / c);
}

// Truncates toward zero. A value out of range, or NaN, gives the lowest int.
constexpr int TruncateToInt(double value) {
    return value > -2147483649.0 && value < 2147483648.0 ? static_cast<int>(value) : INT32_MIN;
}

template <class Number>
struct SineCosine {
    Number sine, cosine;
};
inline SineCosine<double> SinCosDouble(double angle) { return {std::sin(angle), std::cos(angle)}; }
inline SineCosine<float> SinCosFloat(float angle) {
    const auto [sine, cosine] = SinCosDouble(angle);
    return {static_cast<float>(sine), static_cast<float>(cosine)};
}

// One full turn in 65536 steps, filled by the library's start. A cosine stands a quarter of the table further on.
inline constexpr int sineTableSize = 65536;
extern float sineTable[sineTableSize];
int BuildSineTable();  // 0

template <class Number>
struct Vector3 {
    Number x = 0, y = 0, z = 0;
    bool operator==(const Vector3&) const = default;
    friend constexpr Vector3 operator-(const Vector3& a, const Vector3& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
};
using Vector = Vector3<float>;
using VectorD = Vector3<double>;

struct Vector4D {
    double x = 0, y = 0, z = 0, w = 0;
};

struct PlaneD {
    double a = 0, b = 0, c = 0, d = 0;  // a x + b y + c z + d = 0
    bool operator==(const PlaneD&) const = default;
};

template <class Number>
constexpr Number DotProduct(const Vector3<Number>& a, const Vector3<Number>& b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}
template <class Number>
constexpr Vector3<Number> CrossProduct(const Vector3<Number>& a, const Vector3<Number>& b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

float VectorLength(const Vector& vector);         // 0 for a vector close to zero
Vector NormalizeVector(const Vector& vector);     // (-1, -1, -1) for a vector close to zero
VectorD NormalizeVectorD(const VectorD& vector);  // not finite for a zero vector

// The plane through the point; all -1 for a normal close to zero.
PlaneD NormalizePlaneD(const VectorD& point, const VectorD& normal);

// Rows, then columns. The translation stands in row 3, and A x B applies A first.
template <class Number>
struct Matrix4x4 {
    Number m[4][4] = {};
    constexpr Number* operator[](int row) { return m[row]; }
    constexpr const Number* operator[](int row) const { return m[row]; }
    bool operator==(const Matrix4x4&) const = default;
};
using Matrix = Matrix4x4<float>;
using MatrixD = Matrix4x4<double>;

inline constexpr Matrix identityMatrix{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};
inline constexpr MatrixD identityMatrixD{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};

Matrix MatrixDoubleToFloat(const MatrixD& matrix);
MatrixD MatrixFloatToDouble(const Matrix& matrix);

Matrix MultiplyMatrices(const Matrix& a, const Matrix& b);
MatrixD MultiplyMatrices(const MatrixD& a, const MatrixD& b);
Matrix TransposeMatrix(const Matrix& matrix);

// Nothing when the determinant is close to 0.
std::optional<Matrix> InvertMatrix(const Matrix& matrix);
std::optional<MatrixD> InvertMatrix(const MatrixD& matrix);

// Not finite when the eye is the target, or when `up` lies along the view.
MatrixD BuildLookAtMatrixD(const VectorD& eye, const VectorD& target, const VectorD& up);

// `aspect` is height divided by width; a negative one takes that of the screen. Nothing when near and far are equal.
std::optional<MatrixD> BuildOrthoMatrixD(double height, double near, double far, double aspect);
std::optional<MatrixD> BuildPerspectiveFovMatrixD(double fieldOfView, double near, double far, double aspect);
void SetMathScreenSize(int width, int height);

// Takes projected x and y from -1 to 1 onto the rectangle around the centre, y downwards.
MatrixD BuildViewportMatrixD(double centerX, double centerY, double width, double height);

Vector TransformVector(const Vector& vector, const Matrix& matrix);
Vector TransformVectorRotScale(const Vector& vector, const Matrix& matrix);  // without the translation
Vector4D TransformVector4D(const Vector4D& vector, const MatrixD& matrix);

}  // namespace qz
