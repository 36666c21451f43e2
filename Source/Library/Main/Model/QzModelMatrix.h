#pragma once

#include <type_traits>

#include "QzMath.h"

// The matrices of models, in the form that shaders take them.
namespace qz {

// A matrix without projection. Row r is column r of a Matrix, so each row ends with its part of the translation.
template <class Number>
struct Matrix3x4 {
    Number m[3][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}};
    constexpr Number* operator[](int row) { return m[row]; }
    constexpr const Number* operator[](int row) const { return m[row]; }
    bool operator==(const Matrix3x4&) const = default;

    Vector TransformPoint(const Vector& point) const { return Transform(point, 1); }
    Vector TransformDirection(const Vector& direction) const { return Transform(direction, 0); }

private:
    Vector Transform(const Vector& v, Number w) const {
        const auto row = [&](const Number* r) {
            return static_cast<float>(v.x * r[0] + v.y * r[1] + v.z * r[2] + w * r[3]);
        };
        return {row(m[0]), row(m[1]), row(m[2])};
    }
};
using CompactMatrix = Matrix3x4<float>;
using CompactMatrixD = Matrix3x4<double>;

// The matrix of a frame or a bone, in both precisions. `modelSettings.doublePrecision` says which of the two counts.
struct ModelMatrix {
    CompactMatrix single;
    CompactMatrixD precise;

    template <class Number>
    const Matrix3x4<Number>& As() const {
        if constexpr (std::is_same_v<Number, float>) {
            return single;
        } else {
            return precise;
        }
    }
    CompactMatrix Rounded() const;  // the one in use, in single precision
};

CompactMatrix ConvertCompactMatrixDToF(const CompactMatrixD& matrix);
Matrix ConvertCompactMatrixFToMatrix(const CompactMatrix& matrix);
Matrix ConvertCompactMatrixToMatrix(const ModelMatrix& matrix);
CompactMatrixD ConvertMatrixDToCompactMatrixD(const MatrixD& matrix);
CompactMatrixD MultiplyCompactMatrixD(const CompactMatrixD& a, const CompactMatrixD& b);  // applies `a` first

}  // namespace qz
