/*
 * vmkm: linear algebra on many small matrices and vectors, in one call.
 *
 * Names      vmkm<Operation>_<operands>_<type>[_<description>], for example vmkmMul_mava_64f_L.
 *
 * Operands   One letter for each source, in the order of the arguments:
 *              m  a matrix            t  a matrix of which the transpose is used
 *              v  a vector            c  a constant
 *            and an `a` behind the letter for an array of `count` such objects: `mam` is a matrix array with one matrix.
 *            The destination is an array when a source is: its member k comes from member k of each array and from the same
 *            single operands every time.
 *
 * Types      32f is float, 64f is double.
 *
 * Where the objects lie. All strides and offsets are in bytes.
 *
 *   standard (no suffix)   A pointer and strides. Element (i, j) of object k, row i and column j, is at
 *                            src + k * srcObjStride + i * srcRowStride + j * srcElemStride
 *   per object (_L)        An array is a table of `count` pointers, with one offset for all of them:
 *                            srcObjPtrs[k] + srcOffset + i * srcRowStride + j * srcElemStride
 *                          A single operand keeps the standard description.
 *   per element (_P)       A table with a pointer for each element of the object as stored, row by row:
 *                            srcElemPtrs[i * columns + j] + srcOffset + k * srcObjStride
 *
 *            A vector has no row stride, a single object no object stride. Constant k of an array of constants is at
 *            scalars + k * scalarStride, in _L at scalarPtrs[k] + scalarOffset.
 *
 * Arguments  Every function checks its arguments before it reads or writes any object, and returns the status of the first check
 *            that fails. Every stride must be a positive multiple of the element size, an object stride also when `count` is 1;
 *            offsets must be multiples of it and not negative. Entries of pointer tables are not checked. No pointer has to be
 *            aligned.
 *            vmkmErrNullPointer, vmkmErrSizeNotPositive, vmkmErrCountNotPositive, vmkmErrBadStride and vmkmErrBadOffset can come
 *            from every function that takes such arguments; the comments below call them the argument statuses.
 *
 * Memory     Only the elements described are read and written. A destination must not overlap a source, unless the comment of the
 *            family allows it. "Works in place" there means that `dst` may be a source, with the same elements at the same positions,
 *            if that source is used as stored and is an array when `dst` is one.
 *
 * Threads    Large arrays are spread over several threads; the results do not depend on their number. Any number of threads may
 *            call the library at the same time. The caller's rounding and flush-to-zero modes hold for the whole call.
 */
#ifndef VMKM_H
#define VMKM_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

typedef int32_t vmkmStatusCode;

enum {
    vmkmOk = 0,
    vmkmErrSizeNotPositive = -6,       /* a width, height, length or order below 1 */
    vmkmErrNullPointer = -8,           /* a required pointer is null */
    vmkmErrZeroDivisor = -10,          /* a division by zero, or by nearly zero */
    vmkmErrNotPositiveDefinite = -179, /* a matrix is not positive definite */
    vmkmErrBadStride = -182,           /* a stride is not a positive multiple of the element size */
    vmkmErrSingularMatrix = -195,      /* a matrix is singular */
    vmkmErrBadOffset = -202,           /* an offset is negative or not a multiple of the element size */
    vmkmErrCountNotPositive = -203,    /* a count of objects below 1 */
    vmkmErrShapeMismatch = -204,       /* the shapes of the operands do not fit */
    vmkmErrNoConvergence = -205        /* an eigenvalue iteration does not converge */
};

typedef struct {
    int32_t major;
    int32_t minor;
    int32_t update;
    int32_t revision;
    char targetCode[4]; /* the processor family that the library is built for */
    const char* libraryName;
    const char* versionText;
    const char* buildDate;
} vmkmVersionRecord;

/* The library's version. The record belongs to the library; never null. */
const vmkmVersionRecord* vmkmGetLibVersion(void);

/* The prototypes have one operand a line. */
/* clang-format off */

/*
 * Copy: an array of matrices or vectors from any description into any other.
 *
 * The two last letters name the descriptions of the source and the destination: S standard, L per object, P per element.
 * `width` and `height` are those of the source and of the destination.
 * An object stride is neither checked nor used when `count` is 1.
 * Overlap is allowed and defined: elements are copied one after another, row by row and object by object.
 * Returns the argument statuses.
 */

vmkmStatusCode vmkmCopy_ma_32f_SS(const float* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                  float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                                  int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmCopy_ma_32f_SL(const float* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                  float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                  int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmCopy_ma_32f_SP(const float* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                  float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                  int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmCopy_ma_32f_LS(const float* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
                                  float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                                  int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmCopy_ma_32f_LL(const float* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
                                  float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                  int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmCopy_ma_32f_LP(const float* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
                                  float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                  int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmCopy_ma_32f_PS(const float* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                  float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                                  int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmCopy_ma_32f_PL(const float* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                  float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                  int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmCopy_ma_32f_PP(const float* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                  float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                  int32_t width, int32_t height, int32_t count);

vmkmStatusCode vmkmCopy_ma_64f_SS(const double* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                  double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                                  int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmCopy_ma_64f_SL(const double* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                  double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                  int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmCopy_ma_64f_SP(const double* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                  double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                  int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmCopy_ma_64f_LS(const double* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
                                  double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                                  int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmCopy_ma_64f_LL(const double* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
                                  double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                  int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmCopy_ma_64f_LP(const double* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
                                  double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                  int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmCopy_ma_64f_PS(const double* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                  double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                                  int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmCopy_ma_64f_PL(const double* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                  double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                  int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmCopy_ma_64f_PP(const double* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                  double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                  int32_t width, int32_t height, int32_t count);

vmkmStatusCode vmkmCopy_va_32f_SS(const float* src, int32_t srcObjStride, int32_t srcElemStride,
                                  float* dst, int32_t dstObjStride, int32_t dstElemStride,
                                  int32_t length, int32_t count);
vmkmStatusCode vmkmCopy_va_32f_SL(const float* src, int32_t srcObjStride, int32_t srcElemStride,
                                  float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                  int32_t length, int32_t count);
vmkmStatusCode vmkmCopy_va_32f_SP(const float* src, int32_t srcObjStride, int32_t srcElemStride,
                                  float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                  int32_t length, int32_t count);
vmkmStatusCode vmkmCopy_va_32f_LS(const float* const* srcObjPtrs, int32_t srcOffset, int32_t srcElemStride,
                                  float* dst, int32_t dstObjStride, int32_t dstElemStride,
                                  int32_t length, int32_t count);
vmkmStatusCode vmkmCopy_va_32f_LL(const float* const* srcObjPtrs, int32_t srcOffset, int32_t srcElemStride,
                                  float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                  int32_t length, int32_t count);
vmkmStatusCode vmkmCopy_va_32f_LP(const float* const* srcObjPtrs, int32_t srcOffset, int32_t srcElemStride,
                                  float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                  int32_t length, int32_t count);
vmkmStatusCode vmkmCopy_va_32f_PS(const float* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                  float* dst, int32_t dstObjStride, int32_t dstElemStride,
                                  int32_t length, int32_t count);
vmkmStatusCode vmkmCopy_va_32f_PL(const float* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                  float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                  int32_t length, int32_t count);
vmkmStatusCode vmkmCopy_va_32f_PP(const float* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                  float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                  int32_t length, int32_t count);

vmkmStatusCode vmkmCopy_va_64f_SS(const double* src, int32_t srcObjStride, int32_t srcElemStride,
                                  double* dst, int32_t dstObjStride, int32_t dstElemStride,
                                  int32_t length, int32_t count);
vmkmStatusCode vmkmCopy_va_64f_SL(const double* src, int32_t srcObjStride, int32_t srcElemStride,
                                  double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                  int32_t length, int32_t count);
vmkmStatusCode vmkmCopy_va_64f_SP(const double* src, int32_t srcObjStride, int32_t srcElemStride,
                                  double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                  int32_t length, int32_t count);
vmkmStatusCode vmkmCopy_va_64f_LS(const double* const* srcObjPtrs, int32_t srcOffset, int32_t srcElemStride,
                                  double* dst, int32_t dstObjStride, int32_t dstElemStride,
                                  int32_t length, int32_t count);
vmkmStatusCode vmkmCopy_va_64f_LL(const double* const* srcObjPtrs, int32_t srcOffset, int32_t srcElemStride,
                                  double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                  int32_t length, int32_t count);
vmkmStatusCode vmkmCopy_va_64f_LP(const double* const* srcObjPtrs, int32_t srcOffset, int32_t srcElemStride,
                                  double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                  int32_t length, int32_t count);
vmkmStatusCode vmkmCopy_va_64f_PS(const double* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                  double* dst, int32_t dstObjStride, int32_t dstElemStride,
                                  int32_t length, int32_t count);
vmkmStatusCode vmkmCopy_va_64f_PL(const double* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                  double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                  int32_t length, int32_t count);
vmkmStatusCode vmkmCopy_va_64f_PP(const double* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                  double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                  int32_t length, int32_t count);

/*
 * Extract: objects into a buffer without gaps, row after row and object after object.
 *
 * `width` and `height` are those of the matrices in the buffer; with `t` the stored matrix has `width` rows and `height` columns.
 * Returns the argument statuses.
 */

vmkmStatusCode vmkmExtract_m_32f(const float* src, int32_t srcRowStride, int32_t srcElemStride, float* dst, int32_t width, int32_t height);
vmkmStatusCode vmkmExtract_m_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, float* dst, int32_t width, int32_t height);
vmkmStatusCode vmkmExtract_m_64f(const double* src, int32_t srcRowStride, int32_t srcElemStride,
                                 double* dst, int32_t width, int32_t height);
vmkmStatusCode vmkmExtract_m_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, double* dst, int32_t width, int32_t height);

vmkmStatusCode vmkmExtract_t_32f(const float* src, int32_t srcRowStride, int32_t srcElemStride, float* dst, int32_t width, int32_t height);
vmkmStatusCode vmkmExtract_t_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, float* dst, int32_t width, int32_t height);
vmkmStatusCode vmkmExtract_t_64f(const double* src, int32_t srcRowStride, int32_t srcElemStride,
                                 double* dst, int32_t width, int32_t height);
vmkmStatusCode vmkmExtract_t_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, double* dst, int32_t width, int32_t height);

vmkmStatusCode vmkmExtract_v_32f(const float* src, int32_t srcElemStride, float* dst, int32_t length);
vmkmStatusCode vmkmExtract_v_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, float* dst, int32_t length);
vmkmStatusCode vmkmExtract_v_64f(const double* src, int32_t srcElemStride, double* dst, int32_t length);
vmkmStatusCode vmkmExtract_v_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, double* dst, int32_t length);

vmkmStatusCode vmkmExtract_ma_32f(const float* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                  float* dst, int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmExtract_ma_32f_L(const float* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
                                    float* dst, int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmExtract_ma_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                    float* dst, int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmExtract_ma_64f(const double* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                  double* dst, int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmExtract_ma_64f_L(const double* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
                                    double* dst, int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmExtract_ma_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                    double* dst, int32_t width, int32_t height, int32_t count);

vmkmStatusCode vmkmExtract_ta_32f(const float* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                  float* dst, int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmExtract_ta_32f_L(const float* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
                                    float* dst, int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmExtract_ta_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                    float* dst, int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmExtract_ta_64f(const double* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                  double* dst, int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmExtract_ta_64f_L(const double* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
                                    double* dst, int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmExtract_ta_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                    double* dst, int32_t width, int32_t height, int32_t count);

vmkmStatusCode vmkmExtract_va_32f(const float* src, int32_t srcObjStride, int32_t srcElemStride, float* dst, int32_t length, int32_t count);
vmkmStatusCode vmkmExtract_va_32f_L(const float* const* srcObjPtrs, int32_t srcOffset, int32_t srcElemStride,
                                    float* dst, int32_t length, int32_t count);
vmkmStatusCode vmkmExtract_va_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                    float* dst, int32_t length, int32_t count);
vmkmStatusCode vmkmExtract_va_64f(const double* src, int32_t srcObjStride, int32_t srcElemStride,
                                  double* dst, int32_t length, int32_t count);
vmkmStatusCode vmkmExtract_va_64f_L(const double* const* srcObjPtrs, int32_t srcOffset, int32_t srcElemStride,
                                    double* dst, int32_t length, int32_t count);
vmkmStatusCode vmkmExtract_va_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                    double* dst, int32_t length, int32_t count);

/*
 * LoadIdentity: ones on the main diagonal of every matrix of an array, zeros elsewhere. The matrices need not be square.
 *
 * An object stride is neither checked nor used when `count` is 1.
 * Returns the argument statuses.
 */

vmkmStatusCode vmkmLoadIdentity_ma_32f(float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                                       int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmLoadIdentity_ma_32f_L(float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                         int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmLoadIdentity_ma_32f_P(float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                         int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmLoadIdentity_ma_64f(double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                                       int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmLoadIdentity_ma_64f_L(double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                         int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmLoadIdentity_ma_64f_P(double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                         int32_t width, int32_t height, int32_t count);

/*
 * Transpose: `dst` receives the transpose of `src`. Not in place.
 *
 * `width` and `height` are those of the source; the destination has `width` rows and `height` columns.
 * Returns the argument statuses.
 */

vmkmStatusCode vmkmTranspose_m_32f(const float* src, int32_t srcRowStride, int32_t srcElemStride,
                                   int32_t width, int32_t height,
                                   float* dst, int32_t dstRowStride, int32_t dstElemStride);
vmkmStatusCode vmkmTranspose_m_32f_P(const float* const* srcElemPtrs, int32_t srcOffset,
                                     int32_t width, int32_t height,
                                     float* const* dstElemPtrs, int32_t dstOffset);
vmkmStatusCode vmkmTranspose_m_64f(const double* src, int32_t srcRowStride, int32_t srcElemStride,
                                   int32_t width, int32_t height,
                                   double* dst, int32_t dstRowStride, int32_t dstElemStride);
vmkmStatusCode vmkmTranspose_m_64f_P(const double* const* srcElemPtrs, int32_t srcOffset,
                                     int32_t width, int32_t height,
                                     double* const* dstElemPtrs, int32_t dstOffset);

vmkmStatusCode vmkmTranspose_ma_32f(const float* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                    int32_t width, int32_t height,
                                    float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmTranspose_ma_32f_L(const float* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
                                      int32_t width, int32_t height,
                                      float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                      int32_t count);
vmkmStatusCode vmkmTranspose_ma_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                      int32_t width, int32_t height,
                                      float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);
vmkmStatusCode vmkmTranspose_ma_64f(const double* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                    int32_t width, int32_t height,
                                    double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmTranspose_ma_64f_L(const double* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
                                      int32_t width, int32_t height,
                                      double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                      int32_t count);
vmkmStatusCode vmkmTranspose_ma_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                      int32_t width, int32_t height,
                                      double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);

/* clang-format on */

#ifdef __cplusplus
}
#endif

#endif
