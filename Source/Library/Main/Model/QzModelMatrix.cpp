/*
 * Converts model matrices between precisions and layouts, and multiplies them. Compact matrices
 * have three rows with the translation at the end of each, so going to or from a full matrix swaps
 * rows and columns. The full form always comes from the rounded one.
 */
#include "QzModelMatrix.h"

#include "QzModelTypes.h"

namespace qz {

namespace {

// Makes a matrix of what `element` gives for each row and column.
template <class Number, class Element>
Matrix3x4<Number> MakeCompact(Element element) {
    Matrix3x4<Number> result;
    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 4; ++column) result[row][column] = static_cast<Number>(element(row, column));
    }
    return result;
}

}  // namespace

CompactMatrix ModelMatrix::Rounded() const {
    return modelSettings.doublePrecision ? ConvertCompactMatrixDToF(precise) : single;
}

CompactMatrix ConvertCompactMatrixDToF(const CompactMatrixD& matrix) {
    return MakeCompact<float>([&](int row, int column) { return matrix[row][column]; });
}

Matrix ConvertCompactMatrixFToMatrix(const CompactMatrix& matrix) {
    // The loops leave the last column alone, so it keeps 0, 0, 0, 1 from the identity.
    Matrix result = identityMatrix;
    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 4; ++column) result[column][row] = matrix[row][column];
    }
    return result;
}

Matrix ConvertCompactMatrixToMatrix(const ModelMatrix& matrix) {
    return ConvertCompactMatrixFToMatrix(matrix.Rounded());
}

CompactMatrixD ConvertMatrixDToCompactMatrixD(const MatrixD& matrix) {
    return MakeCompact<double>([&](int row, int column) { return matrix[column][row]; });
}

CompactMatrixD MultiplyCompactMatrixD(const CompactMatrixD& a, const CompactMatrixD& b) {
    return MakeCompact<double>([&](int row, int column) {
        // The fourth row that both lack counts as 0, 0, 0, 1, so b's translation enters only the
        // last column. If `a` moves x by 2 and `b` triples it and adds 1, the new translation is 3
        // * 2 + 1 = 7.
        const double translation = column == 3 ? b[row][3] : 0;
        return b[row][0] * a[0][column] + b[row][1] * a[1][column] + b[row][2] * a[2][column] + translation;
    });
}

}  // namespace qz
