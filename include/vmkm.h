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
 *                          In C, a table of `float*` needs a cast to `const float* const*` to be a source; this holds for _L too.
 *                          One pointer may stand several times in a table of sources, say for both halves of a symmetric matrix; in
 *                          one of destinations only if the comment of the family allows overlap.
 *
 *            A vector has no row stride, a single object no object stride. Constant k of an array of constants is at
 *            scalars + k * scalarStride, in _L at scalarPtrs[k] + scalarOffset.
 *
 * Sizes      `width` is the number of columns and comes first, `height` the number of rows.
 *            Where `order`, `scratch`, results and `count` stand differs between families: compare `Det`, `Invert`, `Trace` and
 *            `EigenValues`. Some C compilers only warn of a pointer in place of a number: -Werror=int-conversion makes that an error.
 *
 * Status     Every function but those of fixed sizes, at the end, checks its arguments before it reads or writes any object, and returns
 *            the status of the first check that fails. Every stride must be a positive multiple of the element size, an object stride
 *            also when `count` is 1; offsets must be multiples of it and not negative. No pointer has to be aligned.
 *            vmkmErrNullPointer, vmkmErrSizeNotPositive, vmkmErrCountNotPositive, vmkmErrBadStride and vmkmErrBadOffset can come
 *            from every function that takes such arguments; the comments below call them the argument statuses.
 *            When a matrix fails, because it is singular, say, all others of its array are done, and the status is that of the first one
 *            that fails. Unless the comment of the family says otherwise, the destination of a failed matrix stays as it was if it has at
 *            most 32 rows; above, what it holds has no meaning. To find out which ones failed, fill the destination with NaNs before the
 *            call: up to 32 rows they are still there. NaNs give NaNs and vmkmOk, unless that comment says otherwise.
 *            What no function can see: null entries in a table of pointers, and sizes or strides that reach beyond your memory.
 *
 * Memory     Only the elements described are read and written. A destination must not overlap a source, nor its members each other,
 *            unless the comment of the family allows it. "Works in place" there means that `dst` may be a source, with the same elements
 *            at the same positions, if that source is used as stored and is an array when `dst` is one.
 *
 *            `scratch` is memory to work in, of the size that the comment of the family gives. Its contents do not matter before the
 *            call, nor after it unless that comment says so, and one serves a whole array. Calls at the same time need one each.
 *
 * Threads    Large arrays are spread over several threads; the results do not depend on their number. Any number may call the library
 *            at the same time. A call takes up to 150 KB of its thread's stack, or 24 bytes for each row of a matrix if that is more. The
 *            caller's rounding and flush-to-zero modes hold.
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
 * Overlap is allowed and defined: each row is complete before the next one, object by object.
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

/*
 * Add, Sub: sums and differences of matrices, element by element.
 *
 * `width` and `height` are those of the result. An operand used transposed is stored with `width` rows and `height` columns.
 * Works in place. Square results up to order 6 may also replace a source that is used transposed.
 * Returns the argument statuses.
 */

/* dst = src1 + src2 */
vmkmStatusCode vmkmAdd_mm_32f(const float* src1, int32_t src1RowStride, int32_t src1ElemStride,
                              const float* src2, int32_t src2RowStride, int32_t src2ElemStride,
                              float* dst, int32_t dstRowStride, int32_t dstElemStride,
                              int32_t width, int32_t height);
vmkmStatusCode vmkmAdd_mm_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset,
                                const float* const* src2ElemPtrs, int32_t src2Offset,
                                float* const* dstElemPtrs, int32_t dstOffset,
                                int32_t width, int32_t height);
vmkmStatusCode vmkmAdd_mm_64f(const double* src1, int32_t src1RowStride, int32_t src1ElemStride,
                              const double* src2, int32_t src2RowStride, int32_t src2ElemStride,
                              double* dst, int32_t dstRowStride, int32_t dstElemStride,
                              int32_t width, int32_t height);
vmkmStatusCode vmkmAdd_mm_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset,
                                const double* const* src2ElemPtrs, int32_t src2Offset,
                                double* const* dstElemPtrs, int32_t dstOffset,
                                int32_t width, int32_t height);

/* dst = transpose(src1) + src2 */
vmkmStatusCode vmkmAdd_tm_32f(const float* src1, int32_t src1RowStride, int32_t src1ElemStride,
                              const float* src2, int32_t src2RowStride, int32_t src2ElemStride,
                              float* dst, int32_t dstRowStride, int32_t dstElemStride,
                              int32_t width, int32_t height);
vmkmStatusCode vmkmAdd_tm_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset,
                                const float* const* src2ElemPtrs, int32_t src2Offset,
                                float* const* dstElemPtrs, int32_t dstOffset,
                                int32_t width, int32_t height);
vmkmStatusCode vmkmAdd_tm_64f(const double* src1, int32_t src1RowStride, int32_t src1ElemStride,
                              const double* src2, int32_t src2RowStride, int32_t src2ElemStride,
                              double* dst, int32_t dstRowStride, int32_t dstElemStride,
                              int32_t width, int32_t height);
vmkmStatusCode vmkmAdd_tm_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset,
                                const double* const* src2ElemPtrs, int32_t src2Offset,
                                double* const* dstElemPtrs, int32_t dstOffset,
                                int32_t width, int32_t height);

/* dst = transpose(src1) + transpose(src2) */
vmkmStatusCode vmkmAdd_tt_32f(const float* src1, int32_t src1RowStride, int32_t src1ElemStride,
                              const float* src2, int32_t src2RowStride, int32_t src2ElemStride,
                              float* dst, int32_t dstRowStride, int32_t dstElemStride,
                              int32_t width, int32_t height);
vmkmStatusCode vmkmAdd_tt_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset,
                                const float* const* src2ElemPtrs, int32_t src2Offset,
                                float* const* dstElemPtrs, int32_t dstOffset,
                                int32_t width, int32_t height);
vmkmStatusCode vmkmAdd_tt_64f(const double* src1, int32_t src1RowStride, int32_t src1ElemStride,
                              const double* src2, int32_t src2RowStride, int32_t src2ElemStride,
                              double* dst, int32_t dstRowStride, int32_t dstElemStride,
                              int32_t width, int32_t height);
vmkmStatusCode vmkmAdd_tt_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset,
                                const double* const* src2ElemPtrs, int32_t src2Offset,
                                double* const* dstElemPtrs, int32_t dstOffset,
                                int32_t width, int32_t height);

/* dst[k] = src1[k] + src2 */
vmkmStatusCode vmkmAdd_mam_32f(const float* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                               const float* src2, int32_t src2RowStride, int32_t src2ElemStride,
                               float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                               int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmAdd_mam_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                 const float* src2, int32_t src2RowStride, int32_t src2ElemStride,
                                 float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmAdd_mam_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                 const float* const* src2ElemPtrs, int32_t src2Offset,
                                 float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmAdd_mam_64f(const double* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                               const double* src2, int32_t src2RowStride, int32_t src2ElemStride,
                               double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                               int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmAdd_mam_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                 const double* src2, int32_t src2RowStride, int32_t src2ElemStride,
                                 double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmAdd_mam_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                 const double* const* src2ElemPtrs, int32_t src2Offset,
                                 double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t width, int32_t height, int32_t count);

/* dst[k] = src1[k] + transpose(src2) */
vmkmStatusCode vmkmAdd_mat_32f(const float* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                               const float* src2, int32_t src2RowStride, int32_t src2ElemStride,
                               float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                               int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmAdd_mat_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                 const float* src2, int32_t src2RowStride, int32_t src2ElemStride,
                                 float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmAdd_mat_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                 const float* const* src2ElemPtrs, int32_t src2Offset,
                                 float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmAdd_mat_64f(const double* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                               const double* src2, int32_t src2RowStride, int32_t src2ElemStride,
                               double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                               int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmAdd_mat_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                 const double* src2, int32_t src2RowStride, int32_t src2ElemStride,
                                 double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmAdd_mat_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                 const double* const* src2ElemPtrs, int32_t src2Offset,
                                 double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t width, int32_t height, int32_t count);

/* dst[k] = transpose(src1[k]) + src2 */
vmkmStatusCode vmkmAdd_tam_32f(const float* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                               const float* src2, int32_t src2RowStride, int32_t src2ElemStride,
                               float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                               int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmAdd_tam_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                 const float* src2, int32_t src2RowStride, int32_t src2ElemStride,
                                 float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmAdd_tam_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                 const float* const* src2ElemPtrs, int32_t src2Offset,
                                 float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmAdd_tam_64f(const double* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                               const double* src2, int32_t src2RowStride, int32_t src2ElemStride,
                               double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                               int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmAdd_tam_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                 const double* src2, int32_t src2RowStride, int32_t src2ElemStride,
                                 double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmAdd_tam_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                 const double* const* src2ElemPtrs, int32_t src2Offset,
                                 double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t width, int32_t height, int32_t count);

/* dst[k] = transpose(src1[k]) + transpose(src2) */
vmkmStatusCode vmkmAdd_tat_32f(const float* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                               const float* src2, int32_t src2RowStride, int32_t src2ElemStride,
                               float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                               int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmAdd_tat_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                 const float* src2, int32_t src2RowStride, int32_t src2ElemStride,
                                 float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmAdd_tat_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                 const float* const* src2ElemPtrs, int32_t src2Offset,
                                 float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmAdd_tat_64f(const double* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                               const double* src2, int32_t src2RowStride, int32_t src2ElemStride,
                               double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                               int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmAdd_tat_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                 const double* src2, int32_t src2RowStride, int32_t src2ElemStride,
                                 double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmAdd_tat_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                 const double* const* src2ElemPtrs, int32_t src2Offset,
                                 double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t width, int32_t height, int32_t count);

/* dst[k] = src1[k] + src2[k] */
vmkmStatusCode vmkmAdd_mama_32f(const float* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                                const float* src2, int32_t src2ObjStride, int32_t src2RowStride, int32_t src2ElemStride,
                                float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                                int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmAdd_mama_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                  const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2RowStride, int32_t src2ElemStride,
                                  float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                  int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmAdd_mama_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                  const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                  float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                  int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmAdd_mama_64f(const double* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                                const double* src2, int32_t src2ObjStride, int32_t src2RowStride, int32_t src2ElemStride,
                                double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                                int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmAdd_mama_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                  const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2RowStride, int32_t src2ElemStride,
                                  double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                  int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmAdd_mama_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                  const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                  double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                  int32_t width, int32_t height, int32_t count);

/* dst[k] = transpose(src1[k]) + src2[k] */
vmkmStatusCode vmkmAdd_tama_32f(const float* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                                const float* src2, int32_t src2ObjStride, int32_t src2RowStride, int32_t src2ElemStride,
                                float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                                int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmAdd_tama_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                  const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2RowStride, int32_t src2ElemStride,
                                  float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                  int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmAdd_tama_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                  const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                  float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                  int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmAdd_tama_64f(const double* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                                const double* src2, int32_t src2ObjStride, int32_t src2RowStride, int32_t src2ElemStride,
                                double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                                int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmAdd_tama_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                  const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2RowStride, int32_t src2ElemStride,
                                  double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                  int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmAdd_tama_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                  const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                  double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                  int32_t width, int32_t height, int32_t count);

/* dst[k] = transpose(src1[k]) + transpose(src2[k]) */
vmkmStatusCode vmkmAdd_tata_32f(const float* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                                const float* src2, int32_t src2ObjStride, int32_t src2RowStride, int32_t src2ElemStride,
                                float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                                int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmAdd_tata_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                  const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2RowStride, int32_t src2ElemStride,
                                  float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                  int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmAdd_tata_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                  const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                  float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                  int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmAdd_tata_64f(const double* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                                const double* src2, int32_t src2ObjStride, int32_t src2RowStride, int32_t src2ElemStride,
                                double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                                int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmAdd_tata_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                  const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2RowStride, int32_t src2ElemStride,
                                  double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                  int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmAdd_tata_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                  const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                  double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                  int32_t width, int32_t height, int32_t count);

/* dst = src1 - src2 */
vmkmStatusCode vmkmSub_mm_32f(const float* src1, int32_t src1RowStride, int32_t src1ElemStride,
                              const float* src2, int32_t src2RowStride, int32_t src2ElemStride,
                              float* dst, int32_t dstRowStride, int32_t dstElemStride,
                              int32_t width, int32_t height);
vmkmStatusCode vmkmSub_mm_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset,
                                const float* const* src2ElemPtrs, int32_t src2Offset,
                                float* const* dstElemPtrs, int32_t dstOffset,
                                int32_t width, int32_t height);
vmkmStatusCode vmkmSub_mm_64f(const double* src1, int32_t src1RowStride, int32_t src1ElemStride,
                              const double* src2, int32_t src2RowStride, int32_t src2ElemStride,
                              double* dst, int32_t dstRowStride, int32_t dstElemStride,
                              int32_t width, int32_t height);
vmkmStatusCode vmkmSub_mm_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset,
                                const double* const* src2ElemPtrs, int32_t src2Offset,
                                double* const* dstElemPtrs, int32_t dstOffset,
                                int32_t width, int32_t height);

/* dst = src1 - transpose(src2) */
vmkmStatusCode vmkmSub_mt_32f(const float* src1, int32_t src1RowStride, int32_t src1ElemStride,
                              const float* src2, int32_t src2RowStride, int32_t src2ElemStride,
                              float* dst, int32_t dstRowStride, int32_t dstElemStride,
                              int32_t width, int32_t height);
vmkmStatusCode vmkmSub_mt_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset,
                                const float* const* src2ElemPtrs, int32_t src2Offset,
                                float* const* dstElemPtrs, int32_t dstOffset,
                                int32_t width, int32_t height);
vmkmStatusCode vmkmSub_mt_64f(const double* src1, int32_t src1RowStride, int32_t src1ElemStride,
                              const double* src2, int32_t src2RowStride, int32_t src2ElemStride,
                              double* dst, int32_t dstRowStride, int32_t dstElemStride,
                              int32_t width, int32_t height);
vmkmStatusCode vmkmSub_mt_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset,
                                const double* const* src2ElemPtrs, int32_t src2Offset,
                                double* const* dstElemPtrs, int32_t dstOffset,
                                int32_t width, int32_t height);

/* dst = transpose(src1) - src2 */
vmkmStatusCode vmkmSub_tm_32f(const float* src1, int32_t src1RowStride, int32_t src1ElemStride,
                              const float* src2, int32_t src2RowStride, int32_t src2ElemStride,
                              float* dst, int32_t dstRowStride, int32_t dstElemStride,
                              int32_t width, int32_t height);
vmkmStatusCode vmkmSub_tm_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset,
                                const float* const* src2ElemPtrs, int32_t src2Offset,
                                float* const* dstElemPtrs, int32_t dstOffset,
                                int32_t width, int32_t height);
vmkmStatusCode vmkmSub_tm_64f(const double* src1, int32_t src1RowStride, int32_t src1ElemStride,
                              const double* src2, int32_t src2RowStride, int32_t src2ElemStride,
                              double* dst, int32_t dstRowStride, int32_t dstElemStride,
                              int32_t width, int32_t height);
vmkmStatusCode vmkmSub_tm_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset,
                                const double* const* src2ElemPtrs, int32_t src2Offset,
                                double* const* dstElemPtrs, int32_t dstOffset,
                                int32_t width, int32_t height);

/* dst = transpose(src1) - transpose(src2) */
vmkmStatusCode vmkmSub_tt_32f(const float* src1, int32_t src1RowStride, int32_t src1ElemStride,
                              const float* src2, int32_t src2RowStride, int32_t src2ElemStride,
                              float* dst, int32_t dstRowStride, int32_t dstElemStride,
                              int32_t width, int32_t height);
vmkmStatusCode vmkmSub_tt_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset,
                                const float* const* src2ElemPtrs, int32_t src2Offset,
                                float* const* dstElemPtrs, int32_t dstOffset,
                                int32_t width, int32_t height);
vmkmStatusCode vmkmSub_tt_64f(const double* src1, int32_t src1RowStride, int32_t src1ElemStride,
                              const double* src2, int32_t src2RowStride, int32_t src2ElemStride,
                              double* dst, int32_t dstRowStride, int32_t dstElemStride,
                              int32_t width, int32_t height);
vmkmStatusCode vmkmSub_tt_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset,
                                const double* const* src2ElemPtrs, int32_t src2Offset,
                                double* const* dstElemPtrs, int32_t dstOffset,
                                int32_t width, int32_t height);

/* dst[k] = src1[k] - src2 */
vmkmStatusCode vmkmSub_mam_32f(const float* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                               const float* src2, int32_t src2RowStride, int32_t src2ElemStride,
                               float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                               int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_mam_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                 const float* src2, int32_t src2RowStride, int32_t src2ElemStride,
                                 float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_mam_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                 const float* const* src2ElemPtrs, int32_t src2Offset,
                                 float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_mam_64f(const double* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                               const double* src2, int32_t src2RowStride, int32_t src2ElemStride,
                               double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                               int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_mam_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                 const double* src2, int32_t src2RowStride, int32_t src2ElemStride,
                                 double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_mam_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                 const double* const* src2ElemPtrs, int32_t src2Offset,
                                 double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t width, int32_t height, int32_t count);

/* dst[k] = src1[k] - transpose(src2) */
vmkmStatusCode vmkmSub_mat_32f(const float* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                               const float* src2, int32_t src2RowStride, int32_t src2ElemStride,
                               float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                               int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_mat_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                 const float* src2, int32_t src2RowStride, int32_t src2ElemStride,
                                 float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_mat_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                 const float* const* src2ElemPtrs, int32_t src2Offset,
                                 float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_mat_64f(const double* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                               const double* src2, int32_t src2RowStride, int32_t src2ElemStride,
                               double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                               int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_mat_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                 const double* src2, int32_t src2RowStride, int32_t src2ElemStride,
                                 double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_mat_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                 const double* const* src2ElemPtrs, int32_t src2Offset,
                                 double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t width, int32_t height, int32_t count);

/* dst[k] = transpose(src1[k]) - src2 */
vmkmStatusCode vmkmSub_tam_32f(const float* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                               const float* src2, int32_t src2RowStride, int32_t src2ElemStride,
                               float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                               int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_tam_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                 const float* src2, int32_t src2RowStride, int32_t src2ElemStride,
                                 float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_tam_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                 const float* const* src2ElemPtrs, int32_t src2Offset,
                                 float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_tam_64f(const double* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                               const double* src2, int32_t src2RowStride, int32_t src2ElemStride,
                               double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                               int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_tam_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                 const double* src2, int32_t src2RowStride, int32_t src2ElemStride,
                                 double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_tam_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                 const double* const* src2ElemPtrs, int32_t src2Offset,
                                 double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t width, int32_t height, int32_t count);

/* dst[k] = transpose(src1[k]) - transpose(src2) */
vmkmStatusCode vmkmSub_tat_32f(const float* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                               const float* src2, int32_t src2RowStride, int32_t src2ElemStride,
                               float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                               int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_tat_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                 const float* src2, int32_t src2RowStride, int32_t src2ElemStride,
                                 float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_tat_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                 const float* const* src2ElemPtrs, int32_t src2Offset,
                                 float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_tat_64f(const double* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                               const double* src2, int32_t src2RowStride, int32_t src2ElemStride,
                               double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                               int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_tat_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                 const double* src2, int32_t src2RowStride, int32_t src2ElemStride,
                                 double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_tat_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                 const double* const* src2ElemPtrs, int32_t src2Offset,
                                 double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t width, int32_t height, int32_t count);

/* dst[k] = src1 - src2[k] */
vmkmStatusCode vmkmSub_mma_32f(const float* src1, int32_t src1RowStride, int32_t src1ElemStride,
                               const float* src2, int32_t src2ObjStride, int32_t src2RowStride, int32_t src2ElemStride,
                               float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                               int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_mma_32f_L(const float* src1, int32_t src1RowStride, int32_t src1ElemStride,
                                 const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2RowStride, int32_t src2ElemStride,
                                 float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_mma_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset,
                                 const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                 float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_mma_64f(const double* src1, int32_t src1RowStride, int32_t src1ElemStride,
                               const double* src2, int32_t src2ObjStride, int32_t src2RowStride, int32_t src2ElemStride,
                               double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                               int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_mma_64f_L(const double* src1, int32_t src1RowStride, int32_t src1ElemStride,
                                 const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2RowStride, int32_t src2ElemStride,
                                 double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_mma_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset,
                                 const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                 double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t width, int32_t height, int32_t count);

/* dst[k] = src1 - transpose(src2[k]) */
vmkmStatusCode vmkmSub_mta_32f(const float* src1, int32_t src1RowStride, int32_t src1ElemStride,
                               const float* src2, int32_t src2ObjStride, int32_t src2RowStride, int32_t src2ElemStride,
                               float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                               int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_mta_32f_L(const float* src1, int32_t src1RowStride, int32_t src1ElemStride,
                                 const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2RowStride, int32_t src2ElemStride,
                                 float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_mta_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset,
                                 const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                 float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_mta_64f(const double* src1, int32_t src1RowStride, int32_t src1ElemStride,
                               const double* src2, int32_t src2ObjStride, int32_t src2RowStride, int32_t src2ElemStride,
                               double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                               int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_mta_64f_L(const double* src1, int32_t src1RowStride, int32_t src1ElemStride,
                                 const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2RowStride, int32_t src2ElemStride,
                                 double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_mta_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset,
                                 const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                 double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t width, int32_t height, int32_t count);

/* dst[k] = transpose(src1) - src2[k] */
vmkmStatusCode vmkmSub_tma_32f(const float* src1, int32_t src1RowStride, int32_t src1ElemStride,
                               const float* src2, int32_t src2ObjStride, int32_t src2RowStride, int32_t src2ElemStride,
                               float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                               int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_tma_32f_L(const float* src1, int32_t src1RowStride, int32_t src1ElemStride,
                                 const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2RowStride, int32_t src2ElemStride,
                                 float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_tma_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset,
                                 const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                 float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_tma_64f(const double* src1, int32_t src1RowStride, int32_t src1ElemStride,
                               const double* src2, int32_t src2ObjStride, int32_t src2RowStride, int32_t src2ElemStride,
                               double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                               int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_tma_64f_L(const double* src1, int32_t src1RowStride, int32_t src1ElemStride,
                                 const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2RowStride, int32_t src2ElemStride,
                                 double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_tma_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset,
                                 const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                 double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t width, int32_t height, int32_t count);

/* dst[k] = transpose(src1) - transpose(src2[k]) */
vmkmStatusCode vmkmSub_tta_32f(const float* src1, int32_t src1RowStride, int32_t src1ElemStride,
                               const float* src2, int32_t src2ObjStride, int32_t src2RowStride, int32_t src2ElemStride,
                               float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                               int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_tta_32f_L(const float* src1, int32_t src1RowStride, int32_t src1ElemStride,
                                 const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2RowStride, int32_t src2ElemStride,
                                 float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_tta_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset,
                                 const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                 float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_tta_64f(const double* src1, int32_t src1RowStride, int32_t src1ElemStride,
                               const double* src2, int32_t src2ObjStride, int32_t src2RowStride, int32_t src2ElemStride,
                               double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                               int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_tta_64f_L(const double* src1, int32_t src1RowStride, int32_t src1ElemStride,
                                 const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2RowStride, int32_t src2ElemStride,
                                 double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_tta_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset,
                                 const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                 double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t width, int32_t height, int32_t count);

/* dst[k] = src1[k] - src2[k] */
vmkmStatusCode vmkmSub_mama_32f(const float* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                                const float* src2, int32_t src2ObjStride, int32_t src2RowStride, int32_t src2ElemStride,
                                float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                                int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_mama_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                  const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2RowStride, int32_t src2ElemStride,
                                  float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                  int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_mama_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                  const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                  float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                  int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_mama_64f(const double* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                                const double* src2, int32_t src2ObjStride, int32_t src2RowStride, int32_t src2ElemStride,
                                double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                                int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_mama_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                  const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2RowStride, int32_t src2ElemStride,
                                  double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                  int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_mama_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                  const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                  double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                  int32_t width, int32_t height, int32_t count);

/* dst[k] = src1[k] - transpose(src2[k]) */
vmkmStatusCode vmkmSub_mata_32f(const float* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                                const float* src2, int32_t src2ObjStride, int32_t src2RowStride, int32_t src2ElemStride,
                                float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                                int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_mata_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                  const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2RowStride, int32_t src2ElemStride,
                                  float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                  int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_mata_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                  const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                  float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                  int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_mata_64f(const double* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                                const double* src2, int32_t src2ObjStride, int32_t src2RowStride, int32_t src2ElemStride,
                                double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                                int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_mata_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                  const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2RowStride, int32_t src2ElemStride,
                                  double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                  int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_mata_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                  const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                  double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                  int32_t width, int32_t height, int32_t count);

/* dst[k] = transpose(src1[k]) - src2[k] */
vmkmStatusCode vmkmSub_tama_32f(const float* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                                const float* src2, int32_t src2ObjStride, int32_t src2RowStride, int32_t src2ElemStride,
                                float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                                int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_tama_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                  const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2RowStride, int32_t src2ElemStride,
                                  float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                  int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_tama_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                  const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                  float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                  int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_tama_64f(const double* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                                const double* src2, int32_t src2ObjStride, int32_t src2RowStride, int32_t src2ElemStride,
                                double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                                int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_tama_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                  const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2RowStride, int32_t src2ElemStride,
                                  double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                  int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_tama_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                  const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                  double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                  int32_t width, int32_t height, int32_t count);

/* dst[k] = transpose(src1[k]) - transpose(src2[k]) */
vmkmStatusCode vmkmSub_tata_32f(const float* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                                const float* src2, int32_t src2ObjStride, int32_t src2RowStride, int32_t src2ElemStride,
                                float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                                int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_tata_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                  const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2RowStride, int32_t src2ElemStride,
                                  float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                  int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_tata_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                  const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                  float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                  int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_tata_64f(const double* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                                const double* src2, int32_t src2ObjStride, int32_t src2RowStride, int32_t src2ElemStride,
                                double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                                int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_tata_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                  const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2RowStride, int32_t src2ElemStride,
                                  double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                  int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmSub_tata_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                  const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                  double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                  int32_t width, int32_t height, int32_t count);

/*
 * Add, Sub: sums and differences of vectors, and of vectors with constants, element by element.
 *
 * A constant stands behind the vector in the arguments, also where the vector is subtracted from it.
 * Works in place. Returns the argument statuses.
 */

/* dst = src1 + src2 */
vmkmStatusCode vmkmAdd_vv_32f(const float* src1, int32_t src1ElemStride,
                              const float* src2, int32_t src2ElemStride,
                              float* dst, int32_t dstElemStride,
                              int32_t length);
vmkmStatusCode vmkmAdd_vv_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset,
                                const float* const* src2ElemPtrs, int32_t src2Offset,
                                float* const* dstElemPtrs, int32_t dstOffset,
                                int32_t length);
vmkmStatusCode vmkmAdd_vv_64f(const double* src1, int32_t src1ElemStride,
                              const double* src2, int32_t src2ElemStride,
                              double* dst, int32_t dstElemStride,
                              int32_t length);
vmkmStatusCode vmkmAdd_vv_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset,
                                const double* const* src2ElemPtrs, int32_t src2Offset,
                                double* const* dstElemPtrs, int32_t dstOffset,
                                int32_t length);

/* dst[k] = src1[k] + src2 */
vmkmStatusCode vmkmAdd_vav_32f(const float* src1, int32_t src1ObjStride, int32_t src1ElemStride,
                               const float* src2, int32_t src2ElemStride,
                               float* dst, int32_t dstObjStride, int32_t dstElemStride,
                               int32_t length, int32_t count);
vmkmStatusCode vmkmAdd_vav_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1ElemStride,
                                 const float* src2, int32_t src2ElemStride,
                                 float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmAdd_vav_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                 const float* const* src2ElemPtrs, int32_t src2Offset,
                                 float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmAdd_vav_64f(const double* src1, int32_t src1ObjStride, int32_t src1ElemStride,
                               const double* src2, int32_t src2ElemStride,
                               double* dst, int32_t dstObjStride, int32_t dstElemStride,
                               int32_t length, int32_t count);
vmkmStatusCode vmkmAdd_vav_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1ElemStride,
                                 const double* src2, int32_t src2ElemStride,
                                 double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmAdd_vav_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                 const double* const* src2ElemPtrs, int32_t src2Offset,
                                 double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t length, int32_t count);

/* dst[k] = src1[k] + src2[k] */
vmkmStatusCode vmkmAdd_vava_32f(const float* src1, int32_t src1ObjStride, int32_t src1ElemStride,
                                const float* src2, int32_t src2ObjStride, int32_t src2ElemStride,
                                float* dst, int32_t dstObjStride, int32_t dstElemStride,
                                int32_t length, int32_t count);
vmkmStatusCode vmkmAdd_vava_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1ElemStride,
                                  const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride,
                                  float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                  int32_t length, int32_t count);
vmkmStatusCode vmkmAdd_vava_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                  const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                  float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                  int32_t length, int32_t count);
vmkmStatusCode vmkmAdd_vava_64f(const double* src1, int32_t src1ObjStride, int32_t src1ElemStride,
                                const double* src2, int32_t src2ObjStride, int32_t src2ElemStride,
                                double* dst, int32_t dstObjStride, int32_t dstElemStride,
                                int32_t length, int32_t count);
vmkmStatusCode vmkmAdd_vava_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1ElemStride,
                                  const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride,
                                  double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                  int32_t length, int32_t count);
vmkmStatusCode vmkmAdd_vava_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                  const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                  double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                  int32_t length, int32_t count);

/* dst = src + scalar */
vmkmStatusCode vmkmAdd_vc_32f(const float* src, int32_t srcElemStride, float scalar,
                              float* dst, int32_t dstElemStride,
                              int32_t length);
vmkmStatusCode vmkmAdd_vc_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, float scalar,
                                float* const* dstElemPtrs, int32_t dstOffset,
                                int32_t length);
vmkmStatusCode vmkmAdd_vc_64f(const double* src, int32_t srcElemStride, double scalar,
                              double* dst, int32_t dstElemStride,
                              int32_t length);
vmkmStatusCode vmkmAdd_vc_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, double scalar,
                                double* const* dstElemPtrs, int32_t dstOffset,
                                int32_t length);

/* dst[k] = src[k] + scalar */
vmkmStatusCode vmkmAdd_vac_32f(const float* src, int32_t srcObjStride, int32_t srcElemStride, float scalar,
                               float* dst, int32_t dstObjStride, int32_t dstElemStride,
                               int32_t length, int32_t count);
vmkmStatusCode vmkmAdd_vac_32f_L(const float* const* srcObjPtrs, int32_t srcOffset, int32_t srcElemStride, float scalar,
                                 float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmAdd_vac_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride, float scalar,
                                 float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmAdd_vac_64f(const double* src, int32_t srcObjStride, int32_t srcElemStride, double scalar,
                               double* dst, int32_t dstObjStride, int32_t dstElemStride,
                               int32_t length, int32_t count);
vmkmStatusCode vmkmAdd_vac_64f_L(const double* const* srcObjPtrs, int32_t srcOffset, int32_t srcElemStride, double scalar,
                                 double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmAdd_vac_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride, double scalar,
                                 double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t length, int32_t count);

/* dst[k] = src + scalars[k] */
vmkmStatusCode vmkmAdd_vca_32f(const float* src, int32_t srcElemStride, const float* scalars, int32_t scalarStride,
                               float* dst, int32_t dstObjStride, int32_t dstElemStride,
                               int32_t length, int32_t count);
vmkmStatusCode vmkmAdd_vca_32f_L(const float* src, int32_t srcElemStride, const float* const* scalarPtrs, int32_t scalarOffset,
                                 float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmAdd_vca_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, const float* scalars, int32_t scalarStride,
                                 float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmAdd_vca_64f(const double* src, int32_t srcElemStride, const double* scalars, int32_t scalarStride,
                               double* dst, int32_t dstObjStride, int32_t dstElemStride,
                               int32_t length, int32_t count);
vmkmStatusCode vmkmAdd_vca_64f_L(const double* src, int32_t srcElemStride, const double* const* scalarPtrs, int32_t scalarOffset,
                                 double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmAdd_vca_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, const double* scalars, int32_t scalarStride,
                                 double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t length, int32_t count);

/* dst[k] = src[k] + scalars[k] */
vmkmStatusCode vmkmAdd_vaca_32f(const float* src, int32_t srcObjStride, int32_t srcElemStride, const float* scalars, int32_t scalarStride,
                                float* dst, int32_t dstObjStride, int32_t dstElemStride,
                                int32_t length, int32_t count);
vmkmStatusCode vmkmAdd_vaca_32f_L(const float* const* srcObjPtrs, int32_t srcOffset, int32_t srcElemStride,
                                  const float* const* scalarPtrs, int32_t scalarOffset,
                                  float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                  int32_t length, int32_t count);
vmkmStatusCode vmkmAdd_vaca_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                  const float* scalars, int32_t scalarStride,
                                  float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                  int32_t length, int32_t count);
vmkmStatusCode vmkmAdd_vaca_64f(const double* src, int32_t srcObjStride, int32_t srcElemStride, const double* scalars, int32_t scalarStride,
                                double* dst, int32_t dstObjStride, int32_t dstElemStride,
                                int32_t length, int32_t count);
vmkmStatusCode vmkmAdd_vaca_64f_L(const double* const* srcObjPtrs, int32_t srcOffset, int32_t srcElemStride,
                                  const double* const* scalarPtrs, int32_t scalarOffset,
                                  double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                  int32_t length, int32_t count);
vmkmStatusCode vmkmAdd_vaca_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                  const double* scalars, int32_t scalarStride,
                                  double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                  int32_t length, int32_t count);

/* dst = src1 - src2 */
vmkmStatusCode vmkmSub_vv_32f(const float* src1, int32_t src1ElemStride,
                              const float* src2, int32_t src2ElemStride,
                              float* dst, int32_t dstElemStride,
                              int32_t length);
vmkmStatusCode vmkmSub_vv_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset,
                                const float* const* src2ElemPtrs, int32_t src2Offset,
                                float* const* dstElemPtrs, int32_t dstOffset,
                                int32_t length);
vmkmStatusCode vmkmSub_vv_64f(const double* src1, int32_t src1ElemStride,
                              const double* src2, int32_t src2ElemStride,
                              double* dst, int32_t dstElemStride,
                              int32_t length);
vmkmStatusCode vmkmSub_vv_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset,
                                const double* const* src2ElemPtrs, int32_t src2Offset,
                                double* const* dstElemPtrs, int32_t dstOffset,
                                int32_t length);

/* dst[k] = src1[k] - src2 */
vmkmStatusCode vmkmSub_vav_32f(const float* src1, int32_t src1ObjStride, int32_t src1ElemStride,
                               const float* src2, int32_t src2ElemStride,
                               float* dst, int32_t dstObjStride, int32_t dstElemStride,
                               int32_t length, int32_t count);
vmkmStatusCode vmkmSub_vav_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1ElemStride,
                                 const float* src2, int32_t src2ElemStride,
                                 float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmSub_vav_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                 const float* const* src2ElemPtrs, int32_t src2Offset,
                                 float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmSub_vav_64f(const double* src1, int32_t src1ObjStride, int32_t src1ElemStride,
                               const double* src2, int32_t src2ElemStride,
                               double* dst, int32_t dstObjStride, int32_t dstElemStride,
                               int32_t length, int32_t count);
vmkmStatusCode vmkmSub_vav_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1ElemStride,
                                 const double* src2, int32_t src2ElemStride,
                                 double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmSub_vav_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                 const double* const* src2ElemPtrs, int32_t src2Offset,
                                 double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t length, int32_t count);

/* dst[k] = src1 - src2[k] */
vmkmStatusCode vmkmSub_vva_32f(const float* src1, int32_t src1ElemStride,
                               const float* src2, int32_t src2ObjStride, int32_t src2ElemStride,
                               float* dst, int32_t dstObjStride, int32_t dstElemStride,
                               int32_t length, int32_t count);
vmkmStatusCode vmkmSub_vva_32f_L(const float* src1, int32_t src1ElemStride,
                                 const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride,
                                 float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmSub_vva_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset,
                                 const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                 float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmSub_vva_64f(const double* src1, int32_t src1ElemStride,
                               const double* src2, int32_t src2ObjStride, int32_t src2ElemStride,
                               double* dst, int32_t dstObjStride, int32_t dstElemStride,
                               int32_t length, int32_t count);
vmkmStatusCode vmkmSub_vva_64f_L(const double* src1, int32_t src1ElemStride,
                                 const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride,
                                 double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmSub_vva_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset,
                                 const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                 double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t length, int32_t count);

/* dst[k] = src1[k] - src2[k] */
vmkmStatusCode vmkmSub_vava_32f(const float* src1, int32_t src1ObjStride, int32_t src1ElemStride,
                                const float* src2, int32_t src2ObjStride, int32_t src2ElemStride,
                                float* dst, int32_t dstObjStride, int32_t dstElemStride,
                                int32_t length, int32_t count);
vmkmStatusCode vmkmSub_vava_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1ElemStride,
                                  const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride,
                                  float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                  int32_t length, int32_t count);
vmkmStatusCode vmkmSub_vava_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                  const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                  float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                  int32_t length, int32_t count);
vmkmStatusCode vmkmSub_vava_64f(const double* src1, int32_t src1ObjStride, int32_t src1ElemStride,
                                const double* src2, int32_t src2ObjStride, int32_t src2ElemStride,
                                double* dst, int32_t dstObjStride, int32_t dstElemStride,
                                int32_t length, int32_t count);
vmkmStatusCode vmkmSub_vava_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1ElemStride,
                                  const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride,
                                  double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                  int32_t length, int32_t count);
vmkmStatusCode vmkmSub_vava_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                  const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                  double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                  int32_t length, int32_t count);

/* dst = src - scalar */
vmkmStatusCode vmkmSub_vc_32f(const float* src, int32_t srcElemStride, float scalar,
                              float* dst, int32_t dstElemStride,
                              int32_t length);
vmkmStatusCode vmkmSub_vc_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, float scalar,
                                float* const* dstElemPtrs, int32_t dstOffset,
                                int32_t length);
vmkmStatusCode vmkmSub_vc_64f(const double* src, int32_t srcElemStride, double scalar,
                              double* dst, int32_t dstElemStride,
                              int32_t length);
vmkmStatusCode vmkmSub_vc_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, double scalar,
                                double* const* dstElemPtrs, int32_t dstOffset,
                                int32_t length);

/* dst[k] = src[k] - scalar */
vmkmStatusCode vmkmSub_vac_32f(const float* src, int32_t srcObjStride, int32_t srcElemStride, float scalar,
                               float* dst, int32_t dstObjStride, int32_t dstElemStride,
                               int32_t length, int32_t count);
vmkmStatusCode vmkmSub_vac_32f_L(const float* const* srcObjPtrs, int32_t srcOffset, int32_t srcElemStride, float scalar,
                                 float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmSub_vac_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride, float scalar,
                                 float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmSub_vac_64f(const double* src, int32_t srcObjStride, int32_t srcElemStride, double scalar,
                               double* dst, int32_t dstObjStride, int32_t dstElemStride,
                               int32_t length, int32_t count);
vmkmStatusCode vmkmSub_vac_64f_L(const double* const* srcObjPtrs, int32_t srcOffset, int32_t srcElemStride, double scalar,
                                 double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmSub_vac_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride, double scalar,
                                 double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t length, int32_t count);

/* dst[k] = src - scalars[k] */
vmkmStatusCode vmkmSub_vca_32f(const float* src, int32_t srcElemStride, const float* scalars, int32_t scalarStride,
                               float* dst, int32_t dstObjStride, int32_t dstElemStride,
                               int32_t length, int32_t count);
vmkmStatusCode vmkmSub_vca_32f_L(const float* src, int32_t srcElemStride, const float* const* scalarPtrs, int32_t scalarOffset,
                                 float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmSub_vca_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, const float* scalars, int32_t scalarStride,
                                 float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmSub_vca_64f(const double* src, int32_t srcElemStride, const double* scalars, int32_t scalarStride,
                               double* dst, int32_t dstObjStride, int32_t dstElemStride,
                               int32_t length, int32_t count);
vmkmStatusCode vmkmSub_vca_64f_L(const double* src, int32_t srcElemStride, const double* const* scalarPtrs, int32_t scalarOffset,
                                 double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmSub_vca_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, const double* scalars, int32_t scalarStride,
                                 double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t length, int32_t count);

/* dst[k] = src[k] - scalars[k] */
vmkmStatusCode vmkmSub_vaca_32f(const float* src, int32_t srcObjStride, int32_t srcElemStride, const float* scalars, int32_t scalarStride,
                                float* dst, int32_t dstObjStride, int32_t dstElemStride,
                                int32_t length, int32_t count);
vmkmStatusCode vmkmSub_vaca_32f_L(const float* const* srcObjPtrs, int32_t srcOffset, int32_t srcElemStride,
                                  const float* const* scalarPtrs, int32_t scalarOffset,
                                  float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                  int32_t length, int32_t count);
vmkmStatusCode vmkmSub_vaca_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                  const float* scalars, int32_t scalarStride,
                                  float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                  int32_t length, int32_t count);
vmkmStatusCode vmkmSub_vaca_64f(const double* src, int32_t srcObjStride, int32_t srcElemStride, const double* scalars, int32_t scalarStride,
                                double* dst, int32_t dstObjStride, int32_t dstElemStride,
                                int32_t length, int32_t count);
vmkmStatusCode vmkmSub_vaca_64f_L(const double* const* srcObjPtrs, int32_t srcOffset, int32_t srcElemStride,
                                  const double* const* scalarPtrs, int32_t scalarOffset,
                                  double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                  int32_t length, int32_t count);
vmkmStatusCode vmkmSub_vaca_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                  const double* scalars, int32_t scalarStride,
                                  double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                  int32_t length, int32_t count);

/* dst = scalar - src */
vmkmStatusCode vmkmSub_cv_32f(const float* src, int32_t srcElemStride, float scalar,
                              float* dst, int32_t dstElemStride,
                              int32_t length);
vmkmStatusCode vmkmSub_cv_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, float scalar,
                                float* const* dstElemPtrs, int32_t dstOffset,
                                int32_t length);
vmkmStatusCode vmkmSub_cv_64f(const double* src, int32_t srcElemStride, double scalar,
                              double* dst, int32_t dstElemStride,
                              int32_t length);
vmkmStatusCode vmkmSub_cv_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, double scalar,
                                double* const* dstElemPtrs, int32_t dstOffset,
                                int32_t length);

/* dst[k] = scalar - src[k] */
vmkmStatusCode vmkmSub_cva_32f(const float* src, int32_t srcObjStride, int32_t srcElemStride, float scalar,
                               float* dst, int32_t dstObjStride, int32_t dstElemStride,
                               int32_t length, int32_t count);
vmkmStatusCode vmkmSub_cva_32f_L(const float* const* srcObjPtrs, int32_t srcOffset, int32_t srcElemStride, float scalar,
                                 float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmSub_cva_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride, float scalar,
                                 float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmSub_cva_64f(const double* src, int32_t srcObjStride, int32_t srcElemStride, double scalar,
                               double* dst, int32_t dstObjStride, int32_t dstElemStride,
                               int32_t length, int32_t count);
vmkmStatusCode vmkmSub_cva_64f_L(const double* const* srcObjPtrs, int32_t srcOffset, int32_t srcElemStride, double scalar,
                                 double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmSub_cva_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride, double scalar,
                                 double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t length, int32_t count);

/* dst[k] = scalars[k] - src */
vmkmStatusCode vmkmSub_cav_32f(const float* src, int32_t srcElemStride, const float* scalars, int32_t scalarStride,
                               float* dst, int32_t dstObjStride, int32_t dstElemStride,
                               int32_t length, int32_t count);
vmkmStatusCode vmkmSub_cav_32f_L(const float* src, int32_t srcElemStride, const float* const* scalarPtrs, int32_t scalarOffset,
                                 float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmSub_cav_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, const float* scalars, int32_t scalarStride,
                                 float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmSub_cav_64f(const double* src, int32_t srcElemStride, const double* scalars, int32_t scalarStride,
                               double* dst, int32_t dstObjStride, int32_t dstElemStride,
                               int32_t length, int32_t count);
vmkmStatusCode vmkmSub_cav_64f_L(const double* src, int32_t srcElemStride, const double* const* scalarPtrs, int32_t scalarOffset,
                                 double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmSub_cav_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, const double* scalars, int32_t scalarStride,
                                 double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t length, int32_t count);

/* dst[k] = scalars[k] - src[k] */
vmkmStatusCode vmkmSub_cava_32f(const float* src, int32_t srcObjStride, int32_t srcElemStride, const float* scalars, int32_t scalarStride,
                                float* dst, int32_t dstObjStride, int32_t dstElemStride,
                                int32_t length, int32_t count);
vmkmStatusCode vmkmSub_cava_32f_L(const float* const* srcObjPtrs, int32_t srcOffset, int32_t srcElemStride,
                                  const float* const* scalarPtrs, int32_t scalarOffset,
                                  float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                  int32_t length, int32_t count);
vmkmStatusCode vmkmSub_cava_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                  const float* scalars, int32_t scalarStride,
                                  float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                  int32_t length, int32_t count);
vmkmStatusCode vmkmSub_cava_64f(const double* src, int32_t srcObjStride, int32_t srcElemStride, const double* scalars, int32_t scalarStride,
                                double* dst, int32_t dstObjStride, int32_t dstElemStride,
                                int32_t length, int32_t count);
vmkmStatusCode vmkmSub_cava_64f_L(const double* const* srcObjPtrs, int32_t srcOffset, int32_t srcElemStride,
                                  const double* const* scalarPtrs, int32_t scalarOffset,
                                  double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                  int32_t length, int32_t count);
vmkmStatusCode vmkmSub_cava_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                  const double* scalars, int32_t scalarStride,
                                  double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                  int32_t length, int32_t count);

/*
 * Mul: vectors and matrices times constants.
 *
 * `width` and `height` are those of the result. A matrix used transposed is stored with `width` rows and `height` columns.
 * Works in place. Returns the argument statuses.
 */

/* dst = src * scalar */
vmkmStatusCode vmkmMul_vc_32f(const float* src, int32_t srcElemStride, float scalar,
                              float* dst, int32_t dstElemStride,
                              int32_t length);
vmkmStatusCode vmkmMul_vc_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, float scalar,
                                float* const* dstElemPtrs, int32_t dstOffset,
                                int32_t length);
vmkmStatusCode vmkmMul_vc_64f(const double* src, int32_t srcElemStride, double scalar,
                              double* dst, int32_t dstElemStride,
                              int32_t length);
vmkmStatusCode vmkmMul_vc_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, double scalar,
                                double* const* dstElemPtrs, int32_t dstOffset,
                                int32_t length);

/* dst[k] = src[k] * scalar */
vmkmStatusCode vmkmMul_vac_32f(const float* src, int32_t srcObjStride, int32_t srcElemStride, float scalar,
                               float* dst, int32_t dstObjStride, int32_t dstElemStride,
                               int32_t length, int32_t count);
vmkmStatusCode vmkmMul_vac_32f_L(const float* const* srcObjPtrs, int32_t srcOffset, int32_t srcElemStride, float scalar,
                                 float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmMul_vac_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride, float scalar,
                                 float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmMul_vac_64f(const double* src, int32_t srcObjStride, int32_t srcElemStride, double scalar,
                               double* dst, int32_t dstObjStride, int32_t dstElemStride,
                               int32_t length, int32_t count);
vmkmStatusCode vmkmMul_vac_64f_L(const double* const* srcObjPtrs, int32_t srcOffset, int32_t srcElemStride, double scalar,
                                 double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmMul_vac_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride, double scalar,
                                 double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t length, int32_t count);

/* dst[k] = src * scalars[k] */
vmkmStatusCode vmkmMul_vca_32f(const float* src, int32_t srcElemStride, const float* scalars, int32_t scalarStride,
                               float* dst, int32_t dstObjStride, int32_t dstElemStride,
                               int32_t length, int32_t count);
vmkmStatusCode vmkmMul_vca_32f_L(const float* src, int32_t srcElemStride, const float* const* scalarPtrs, int32_t scalarOffset,
                                 float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmMul_vca_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, const float* scalars, int32_t scalarStride,
                                 float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmMul_vca_64f(const double* src, int32_t srcElemStride, const double* scalars, int32_t scalarStride,
                               double* dst, int32_t dstObjStride, int32_t dstElemStride,
                               int32_t length, int32_t count);
vmkmStatusCode vmkmMul_vca_64f_L(const double* src, int32_t srcElemStride, const double* const* scalarPtrs, int32_t scalarOffset,
                                 double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmMul_vca_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, const double* scalars, int32_t scalarStride,
                                 double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t length, int32_t count);

/* dst[k] = src[k] * scalars[k] */
vmkmStatusCode vmkmMul_vaca_32f(const float* src, int32_t srcObjStride, int32_t srcElemStride, const float* scalars, int32_t scalarStride,
                                float* dst, int32_t dstObjStride, int32_t dstElemStride,
                                int32_t length, int32_t count);
vmkmStatusCode vmkmMul_vaca_32f_L(const float* const* srcObjPtrs, int32_t srcOffset, int32_t srcElemStride,
                                  const float* const* scalarPtrs, int32_t scalarOffset,
                                  float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                  int32_t length, int32_t count);
vmkmStatusCode vmkmMul_vaca_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                  const float* scalars, int32_t scalarStride,
                                  float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                  int32_t length, int32_t count);
vmkmStatusCode vmkmMul_vaca_64f(const double* src, int32_t srcObjStride, int32_t srcElemStride, const double* scalars, int32_t scalarStride,
                                double* dst, int32_t dstObjStride, int32_t dstElemStride,
                                int32_t length, int32_t count);
vmkmStatusCode vmkmMul_vaca_64f_L(const double* const* srcObjPtrs, int32_t srcOffset, int32_t srcElemStride,
                                  const double* const* scalarPtrs, int32_t scalarOffset,
                                  double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                  int32_t length, int32_t count);
vmkmStatusCode vmkmMul_vaca_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                  const double* scalars, int32_t scalarStride,
                                  double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                  int32_t length, int32_t count);

/* dst = src * scalar */
vmkmStatusCode vmkmMul_mc_32f(const float* src, int32_t srcRowStride, int32_t srcElemStride, float scalar,
                              float* dst, int32_t dstRowStride, int32_t dstElemStride,
                              int32_t width, int32_t height);
vmkmStatusCode vmkmMul_mc_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, float scalar,
                                float* const* dstElemPtrs, int32_t dstOffset,
                                int32_t width, int32_t height);
vmkmStatusCode vmkmMul_mc_64f(const double* src, int32_t srcRowStride, int32_t srcElemStride, double scalar,
                              double* dst, int32_t dstRowStride, int32_t dstElemStride,
                              int32_t width, int32_t height);
vmkmStatusCode vmkmMul_mc_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, double scalar,
                                double* const* dstElemPtrs, int32_t dstOffset,
                                int32_t width, int32_t height);

/* dst = transpose(src) * scalar */
vmkmStatusCode vmkmMul_tc_32f(const float* src, int32_t srcRowStride, int32_t srcElemStride, float scalar,
                              float* dst, int32_t dstRowStride, int32_t dstElemStride,
                              int32_t width, int32_t height);
vmkmStatusCode vmkmMul_tc_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, float scalar,
                                float* const* dstElemPtrs, int32_t dstOffset,
                                int32_t width, int32_t height);
vmkmStatusCode vmkmMul_tc_64f(const double* src, int32_t srcRowStride, int32_t srcElemStride, double scalar,
                              double* dst, int32_t dstRowStride, int32_t dstElemStride,
                              int32_t width, int32_t height);
vmkmStatusCode vmkmMul_tc_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, double scalar,
                                double* const* dstElemPtrs, int32_t dstOffset,
                                int32_t width, int32_t height);

/* dst[k] = src[k] * scalar */
vmkmStatusCode vmkmMul_mac_32f(const float* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride, float scalar,
                               float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                               int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmMul_mac_32f_L(const float* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
                                 float scalar,
                                 float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmMul_mac_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride, float scalar,
                                 float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmMul_mac_64f(const double* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride, double scalar,
                               double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                               int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmMul_mac_64f_L(const double* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
                                 double scalar,
                                 double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmMul_mac_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride, double scalar,
                                 double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t width, int32_t height, int32_t count);

/* dst[k] = transpose(src[k]) * scalar */
vmkmStatusCode vmkmMul_tac_32f(const float* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride, float scalar,
                               float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                               int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmMul_tac_32f_L(const float* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
                                 float scalar,
                                 float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmMul_tac_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride, float scalar,
                                 float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmMul_tac_64f(const double* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride, double scalar,
                               double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                               int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmMul_tac_64f_L(const double* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
                                 double scalar,
                                 double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                 int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmMul_tac_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride, double scalar,
                                 double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                 int32_t width, int32_t height, int32_t count);

/*
 * LComb, Saxpy: weighted sums of two vectors.
 *
 * Works in place. Returns the argument statuses.
 */

/* dst = weight1 * src1 + weight2 * src2 */
vmkmStatusCode vmkmLComb_vv_32f(const float* src1, int32_t src1ElemStride, float weight1,
                                const float* src2, int32_t src2ElemStride, float weight2,
                                float* dst, int32_t dstElemStride,
                                int32_t length);
vmkmStatusCode vmkmLComb_vv_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, float weight1,
                                  const float* const* src2ElemPtrs, int32_t src2Offset, float weight2,
                                  float* const* dstElemPtrs, int32_t dstOffset,
                                  int32_t length);
vmkmStatusCode vmkmLComb_vv_64f(const double* src1, int32_t src1ElemStride, double weight1,
                                const double* src2, int32_t src2ElemStride, double weight2,
                                double* dst, int32_t dstElemStride,
                                int32_t length);
vmkmStatusCode vmkmLComb_vv_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, double weight1,
                                  const double* const* src2ElemPtrs, int32_t src2Offset, double weight2,
                                  double* const* dstElemPtrs, int32_t dstOffset,
                                  int32_t length);

/* dst[k] = weight1 * src1[k] + weight2 * src2 */
vmkmStatusCode vmkmLComb_vav_32f(const float* src1, int32_t src1ObjStride, int32_t src1ElemStride, float weight1,
                                 const float* src2, int32_t src2ElemStride, float weight2,
                                 float* dst, int32_t dstObjStride, int32_t dstElemStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmLComb_vav_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1ElemStride, float weight1,
                                   const float* src2, int32_t src2ElemStride, float weight2,
                                   float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                   int32_t length, int32_t count);
vmkmStatusCode vmkmLComb_vav_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride, float weight1,
                                   const float* const* src2ElemPtrs, int32_t src2Offset, float weight2,
                                   float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                   int32_t length, int32_t count);
vmkmStatusCode vmkmLComb_vav_64f(const double* src1, int32_t src1ObjStride, int32_t src1ElemStride, double weight1,
                                 const double* src2, int32_t src2ElemStride, double weight2,
                                 double* dst, int32_t dstObjStride, int32_t dstElemStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmLComb_vav_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1ElemStride, double weight1,
                                   const double* src2, int32_t src2ElemStride, double weight2,
                                   double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                   int32_t length, int32_t count);
vmkmStatusCode vmkmLComb_vav_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride, double weight1,
                                   const double* const* src2ElemPtrs, int32_t src2Offset, double weight2,
                                   double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                   int32_t length, int32_t count);

/* dst[k] = weight1 * src1[k] + weight2 * src2[k] */
vmkmStatusCode vmkmLComb_vava_32f(const float* src1, int32_t src1ObjStride, int32_t src1ElemStride, float weight1,
                                  const float* src2, int32_t src2ObjStride, int32_t src2ElemStride, float weight2,
                                  float* dst, int32_t dstObjStride, int32_t dstElemStride,
                                  int32_t length, int32_t count);
vmkmStatusCode vmkmLComb_vava_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1ElemStride, float weight1,
                                    const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride, float weight2,
                                    float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                    int32_t length, int32_t count);
vmkmStatusCode vmkmLComb_vava_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride, float weight1,
                                    const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride, float weight2,
                                    float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                    int32_t length, int32_t count);
vmkmStatusCode vmkmLComb_vava_64f(const double* src1, int32_t src1ObjStride, int32_t src1ElemStride, double weight1,
                                  const double* src2, int32_t src2ObjStride, int32_t src2ElemStride, double weight2,
                                  double* dst, int32_t dstObjStride, int32_t dstElemStride,
                                  int32_t length, int32_t count);
vmkmStatusCode vmkmLComb_vava_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1ElemStride, double weight1,
                                    const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride, double weight2,
                                    double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                    int32_t length, int32_t count);
vmkmStatusCode vmkmLComb_vava_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride, double weight1,
                                    const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride, double weight2,
                                    double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                    int32_t length, int32_t count);

/* dst = factor * src1 + src2 */
vmkmStatusCode vmkmSaxpy_vv_32f(const float* src1, int32_t src1ElemStride, float factor,
                                const float* src2, int32_t src2ElemStride,
                                float* dst, int32_t dstElemStride,
                                int32_t length);
vmkmStatusCode vmkmSaxpy_vv_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, float factor,
                                  const float* const* src2ElemPtrs, int32_t src2Offset,
                                  float* const* dstElemPtrs, int32_t dstOffset,
                                  int32_t length);
vmkmStatusCode vmkmSaxpy_vv_64f(const double* src1, int32_t src1ElemStride, double factor,
                                const double* src2, int32_t src2ElemStride,
                                double* dst, int32_t dstElemStride,
                                int32_t length);
vmkmStatusCode vmkmSaxpy_vv_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, double factor,
                                  const double* const* src2ElemPtrs, int32_t src2Offset,
                                  double* const* dstElemPtrs, int32_t dstOffset,
                                  int32_t length);

/* dst[k] = factor * src1[k] + src2 */
vmkmStatusCode vmkmSaxpy_vav_32f(const float* src1, int32_t src1ObjStride, int32_t src1ElemStride, float factor,
                                 const float* src2, int32_t src2ElemStride,
                                 float* dst, int32_t dstObjStride, int32_t dstElemStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmSaxpy_vav_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1ElemStride, float factor,
                                   const float* src2, int32_t src2ElemStride,
                                   float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                   int32_t length, int32_t count);
vmkmStatusCode vmkmSaxpy_vav_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride, float factor,
                                   const float* const* src2ElemPtrs, int32_t src2Offset,
                                   float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                   int32_t length, int32_t count);
vmkmStatusCode vmkmSaxpy_vav_64f(const double* src1, int32_t src1ObjStride, int32_t src1ElemStride, double factor,
                                 const double* src2, int32_t src2ElemStride,
                                 double* dst, int32_t dstObjStride, int32_t dstElemStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmSaxpy_vav_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1ElemStride, double factor,
                                   const double* src2, int32_t src2ElemStride,
                                   double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                   int32_t length, int32_t count);
vmkmStatusCode vmkmSaxpy_vav_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride, double factor,
                                   const double* const* src2ElemPtrs, int32_t src2Offset,
                                   double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                   int32_t length, int32_t count);

/* dst[k] = factor * src1 + src2[k] */
vmkmStatusCode vmkmSaxpy_vva_32f(const float* src1, int32_t src1ElemStride, float factor,
                                 const float* src2, int32_t src2ObjStride, int32_t src2ElemStride,
                                 float* dst, int32_t dstObjStride, int32_t dstElemStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmSaxpy_vva_32f_L(const float* src1, int32_t src1ElemStride, float factor,
                                   const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride,
                                   float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                   int32_t length, int32_t count);
vmkmStatusCode vmkmSaxpy_vva_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, float factor,
                                   const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                   float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                   int32_t length, int32_t count);
vmkmStatusCode vmkmSaxpy_vva_64f(const double* src1, int32_t src1ElemStride, double factor,
                                 const double* src2, int32_t src2ObjStride, int32_t src2ElemStride,
                                 double* dst, int32_t dstObjStride, int32_t dstElemStride,
                                 int32_t length, int32_t count);
vmkmStatusCode vmkmSaxpy_vva_64f_L(const double* src1, int32_t src1ElemStride, double factor,
                                   const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride,
                                   double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                   int32_t length, int32_t count);
vmkmStatusCode vmkmSaxpy_vva_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, double factor,
                                   const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                   double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                   int32_t length, int32_t count);

/* dst[k] = factor * src1[k] + src2[k] */
vmkmStatusCode vmkmSaxpy_vava_32f(const float* src1, int32_t src1ObjStride, int32_t src1ElemStride, float factor,
                                  const float* src2, int32_t src2ObjStride, int32_t src2ElemStride,
                                  float* dst, int32_t dstObjStride, int32_t dstElemStride,
                                  int32_t length, int32_t count);
vmkmStatusCode vmkmSaxpy_vava_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1ElemStride, float factor,
                                    const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride,
                                    float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                    int32_t length, int32_t count);
vmkmStatusCode vmkmSaxpy_vava_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride, float factor,
                                    const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                    float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                    int32_t length, int32_t count);
vmkmStatusCode vmkmSaxpy_vava_64f(const double* src1, int32_t src1ObjStride, int32_t src1ElemStride, double factor,
                                  const double* src2, int32_t src2ObjStride, int32_t src2ElemStride,
                                  double* dst, int32_t dstObjStride, int32_t dstElemStride,
                                  int32_t length, int32_t count);
vmkmStatusCode vmkmSaxpy_vava_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1ElemStride, double factor,
                                    const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride,
                                    double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                    int32_t length, int32_t count);
vmkmStatusCode vmkmSaxpy_vava_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride, double factor,
                                    const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                    double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                    int32_t length, int32_t count);

/*
 * CrossProduct: of vectors of three elements.
 *
 * Works in place. Returns the argument statuses.
 */

/* dst = src1 x src2 */
vmkmStatusCode vmkmCrossProduct_vv_32f(const float* src1, int32_t src1ElemStride,
                                       const float* src2, int32_t src2ElemStride,
                                       float* dst, int32_t dstElemStride);
vmkmStatusCode vmkmCrossProduct_vv_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset,
                                         const float* const* src2ElemPtrs, int32_t src2Offset,
                                         float* const* dstElemPtrs, int32_t dstOffset);
vmkmStatusCode vmkmCrossProduct_vv_64f(const double* src1, int32_t src1ElemStride,
                                       const double* src2, int32_t src2ElemStride,
                                       double* dst, int32_t dstElemStride);
vmkmStatusCode vmkmCrossProduct_vv_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset,
                                         const double* const* src2ElemPtrs, int32_t src2Offset,
                                         double* const* dstElemPtrs, int32_t dstOffset);

/* dst[k] = src1[k] x src2 */
vmkmStatusCode vmkmCrossProduct_vav_32f(const float* src1, int32_t src1ObjStride, int32_t src1ElemStride,
                                        const float* src2, int32_t src2ElemStride,
                                        float* dst, int32_t dstObjStride, int32_t dstElemStride,
                                        int32_t count);
vmkmStatusCode vmkmCrossProduct_vav_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1ElemStride,
                                          const float* src2, int32_t src2ElemStride,
                                          float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                          int32_t count);
vmkmStatusCode vmkmCrossProduct_vav_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                          const float* const* src2ElemPtrs, int32_t src2Offset,
                                          float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                          int32_t count);
vmkmStatusCode vmkmCrossProduct_vav_64f(const double* src1, int32_t src1ObjStride, int32_t src1ElemStride,
                                        const double* src2, int32_t src2ElemStride,
                                        double* dst, int32_t dstObjStride, int32_t dstElemStride,
                                        int32_t count);
vmkmStatusCode vmkmCrossProduct_vav_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1ElemStride,
                                          const double* src2, int32_t src2ElemStride,
                                          double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                          int32_t count);
vmkmStatusCode vmkmCrossProduct_vav_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                          const double* const* src2ElemPtrs, int32_t src2Offset,
                                          double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                          int32_t count);

/* dst[k] = src1 x src2[k] */
vmkmStatusCode vmkmCrossProduct_vva_32f(const float* src1, int32_t src1ElemStride,
                                        const float* src2, int32_t src2ObjStride, int32_t src2ElemStride,
                                        float* dst, int32_t dstObjStride, int32_t dstElemStride,
                                        int32_t count);
vmkmStatusCode vmkmCrossProduct_vva_32f_L(const float* src1, int32_t src1ElemStride,
                                          const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride,
                                          float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                          int32_t count);
vmkmStatusCode vmkmCrossProduct_vva_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset,
                                          const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                          float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                          int32_t count);
vmkmStatusCode vmkmCrossProduct_vva_64f(const double* src1, int32_t src1ElemStride,
                                        const double* src2, int32_t src2ObjStride, int32_t src2ElemStride,
                                        double* dst, int32_t dstObjStride, int32_t dstElemStride,
                                        int32_t count);
vmkmStatusCode vmkmCrossProduct_vva_64f_L(const double* src1, int32_t src1ElemStride,
                                          const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride,
                                          double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                          int32_t count);
vmkmStatusCode vmkmCrossProduct_vva_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset,
                                          const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                          double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                          int32_t count);

/* dst[k] = src1[k] x src2[k] */
vmkmStatusCode vmkmCrossProduct_vava_32f(const float* src1, int32_t src1ObjStride, int32_t src1ElemStride,
                                         const float* src2, int32_t src2ObjStride, int32_t src2ElemStride,
                                         float* dst, int32_t dstObjStride, int32_t dstElemStride,
                                         int32_t count);
vmkmStatusCode vmkmCrossProduct_vava_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1ElemStride,
                                           const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride,
                                           float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                           int32_t count);
vmkmStatusCode vmkmCrossProduct_vava_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                           const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                           float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                           int32_t count);
vmkmStatusCode vmkmCrossProduct_vava_64f(const double* src1, int32_t src1ObjStride, int32_t src1ElemStride,
                                         const double* src2, int32_t src2ObjStride, int32_t src2ElemStride,
                                         double* dst, int32_t dstObjStride, int32_t dstElemStride,
                                         int32_t count);
vmkmStatusCode vmkmCrossProduct_vava_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1ElemStride,
                                           const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride,
                                           double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                           int32_t count);
vmkmStatusCode vmkmCrossProduct_vava_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                           const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                           double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                           int32_t count);

/*
 * Mul: matrix products.
 *
 * Each source has its own `width` and `height`, those of the matrix as stored, also when it is used transposed. The destination has
 * the shape of the product.
 * Works in place when all matrices are square, of order 3 to 6.
 * Returns the argument statuses, or vmkmErrShapeMismatch when the shapes do not allow the product.
 */

/* dst = src1 * src2 */
vmkmStatusCode vmkmMul_mm_32f(const float* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                              const float* src2, int32_t src2RowStride, int32_t src2ElemStride, int32_t src2Width, int32_t src2Height,
                              float* dst, int32_t dstRowStride, int32_t dstElemStride);
vmkmStatusCode vmkmMul_mm_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1Width, int32_t src1Height,
                                const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2Width, int32_t src2Height,
                                float* const* dstElemPtrs, int32_t dstOffset);
vmkmStatusCode vmkmMul_mm_64f(const double* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                              const double* src2, int32_t src2RowStride, int32_t src2ElemStride, int32_t src2Width, int32_t src2Height,
                              double* dst, int32_t dstRowStride, int32_t dstElemStride);
vmkmStatusCode vmkmMul_mm_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1Width, int32_t src1Height,
                                const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2Width, int32_t src2Height,
                                double* const* dstElemPtrs, int32_t dstOffset);

/* dst = src1 * transpose(src2) */
vmkmStatusCode vmkmMul_mt_32f(const float* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                              const float* src2, int32_t src2RowStride, int32_t src2ElemStride, int32_t src2Width, int32_t src2Height,
                              float* dst, int32_t dstRowStride, int32_t dstElemStride);
vmkmStatusCode vmkmMul_mt_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1Width, int32_t src1Height,
                                const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2Width, int32_t src2Height,
                                float* const* dstElemPtrs, int32_t dstOffset);
vmkmStatusCode vmkmMul_mt_64f(const double* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                              const double* src2, int32_t src2RowStride, int32_t src2ElemStride, int32_t src2Width, int32_t src2Height,
                              double* dst, int32_t dstRowStride, int32_t dstElemStride);
vmkmStatusCode vmkmMul_mt_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1Width, int32_t src1Height,
                                const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2Width, int32_t src2Height,
                                double* const* dstElemPtrs, int32_t dstOffset);

/* dst = transpose(src1) * src2 */
vmkmStatusCode vmkmMul_tm_32f(const float* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                              const float* src2, int32_t src2RowStride, int32_t src2ElemStride, int32_t src2Width, int32_t src2Height,
                              float* dst, int32_t dstRowStride, int32_t dstElemStride);
vmkmStatusCode vmkmMul_tm_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1Width, int32_t src1Height,
                                const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2Width, int32_t src2Height,
                                float* const* dstElemPtrs, int32_t dstOffset);
vmkmStatusCode vmkmMul_tm_64f(const double* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                              const double* src2, int32_t src2RowStride, int32_t src2ElemStride, int32_t src2Width, int32_t src2Height,
                              double* dst, int32_t dstRowStride, int32_t dstElemStride);
vmkmStatusCode vmkmMul_tm_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1Width, int32_t src1Height,
                                const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2Width, int32_t src2Height,
                                double* const* dstElemPtrs, int32_t dstOffset);

/* dst = transpose(src1) * transpose(src2) */
vmkmStatusCode vmkmMul_tt_32f(const float* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                              const float* src2, int32_t src2RowStride, int32_t src2ElemStride, int32_t src2Width, int32_t src2Height,
                              float* dst, int32_t dstRowStride, int32_t dstElemStride);
vmkmStatusCode vmkmMul_tt_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1Width, int32_t src1Height,
                                const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2Width, int32_t src2Height,
                                float* const* dstElemPtrs, int32_t dstOffset);
vmkmStatusCode vmkmMul_tt_64f(const double* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                              const double* src2, int32_t src2RowStride, int32_t src2ElemStride, int32_t src2Width, int32_t src2Height,
                              double* dst, int32_t dstRowStride, int32_t dstElemStride);
vmkmStatusCode vmkmMul_tt_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1Width, int32_t src1Height,
                                const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2Width, int32_t src2Height,
                                double* const* dstElemPtrs, int32_t dstOffset);

/* dst[k] = src1[k] * src2 */
vmkmStatusCode vmkmMul_mam_32f(const float* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                               int32_t src1Width, int32_t src1Height,
                               const float* src2, int32_t src2RowStride, int32_t src2ElemStride, int32_t src2Width, int32_t src2Height,
                               float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_mam_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                 int32_t src1Width, int32_t src1Height,
                                 const float* src2, int32_t src2RowStride, int32_t src2ElemStride, int32_t src2Width, int32_t src2Height,
                                 float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_mam_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                 int32_t src1Width, int32_t src1Height,
                                 const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2Width, int32_t src2Height,
                                 float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);
vmkmStatusCode vmkmMul_mam_64f(const double* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                               int32_t src1Width, int32_t src1Height,
                               const double* src2, int32_t src2RowStride, int32_t src2ElemStride, int32_t src2Width, int32_t src2Height,
                               double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_mam_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                 int32_t src1Width, int32_t src1Height,
                                 const double* src2, int32_t src2RowStride, int32_t src2ElemStride, int32_t src2Width, int32_t src2Height,
                                 double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_mam_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                 int32_t src1Width, int32_t src1Height,
                                 const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2Width, int32_t src2Height,
                                 double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);

/* dst[k] = src1[k] * transpose(src2) */
vmkmStatusCode vmkmMul_mat_32f(const float* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                               int32_t src1Width, int32_t src1Height,
                               const float* src2, int32_t src2RowStride, int32_t src2ElemStride, int32_t src2Width, int32_t src2Height,
                               float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_mat_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                 int32_t src1Width, int32_t src1Height,
                                 const float* src2, int32_t src2RowStride, int32_t src2ElemStride, int32_t src2Width, int32_t src2Height,
                                 float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_mat_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                 int32_t src1Width, int32_t src1Height,
                                 const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2Width, int32_t src2Height,
                                 float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);
vmkmStatusCode vmkmMul_mat_64f(const double* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                               int32_t src1Width, int32_t src1Height,
                               const double* src2, int32_t src2RowStride, int32_t src2ElemStride, int32_t src2Width, int32_t src2Height,
                               double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_mat_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                 int32_t src1Width, int32_t src1Height,
                                 const double* src2, int32_t src2RowStride, int32_t src2ElemStride, int32_t src2Width, int32_t src2Height,
                                 double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_mat_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                 int32_t src1Width, int32_t src1Height,
                                 const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2Width, int32_t src2Height,
                                 double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);

/* dst[k] = transpose(src1[k]) * src2 */
vmkmStatusCode vmkmMul_tam_32f(const float* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                               int32_t src1Width, int32_t src1Height,
                               const float* src2, int32_t src2RowStride, int32_t src2ElemStride, int32_t src2Width, int32_t src2Height,
                               float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_tam_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                 int32_t src1Width, int32_t src1Height,
                                 const float* src2, int32_t src2RowStride, int32_t src2ElemStride, int32_t src2Width, int32_t src2Height,
                                 float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_tam_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                 int32_t src1Width, int32_t src1Height,
                                 const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2Width, int32_t src2Height,
                                 float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);
vmkmStatusCode vmkmMul_tam_64f(const double* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                               int32_t src1Width, int32_t src1Height,
                               const double* src2, int32_t src2RowStride, int32_t src2ElemStride, int32_t src2Width, int32_t src2Height,
                               double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_tam_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                 int32_t src1Width, int32_t src1Height,
                                 const double* src2, int32_t src2RowStride, int32_t src2ElemStride, int32_t src2Width, int32_t src2Height,
                                 double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_tam_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                 int32_t src1Width, int32_t src1Height,
                                 const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2Width, int32_t src2Height,
                                 double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);

/* dst[k] = transpose(src1[k]) * transpose(src2) */
vmkmStatusCode vmkmMul_tat_32f(const float* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                               int32_t src1Width, int32_t src1Height,
                               const float* src2, int32_t src2RowStride, int32_t src2ElemStride, int32_t src2Width, int32_t src2Height,
                               float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_tat_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                 int32_t src1Width, int32_t src1Height,
                                 const float* src2, int32_t src2RowStride, int32_t src2ElemStride, int32_t src2Width, int32_t src2Height,
                                 float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_tat_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                 int32_t src1Width, int32_t src1Height,
                                 const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2Width, int32_t src2Height,
                                 float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);
vmkmStatusCode vmkmMul_tat_64f(const double* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                               int32_t src1Width, int32_t src1Height,
                               const double* src2, int32_t src2RowStride, int32_t src2ElemStride, int32_t src2Width, int32_t src2Height,
                               double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_tat_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                 int32_t src1Width, int32_t src1Height,
                                 const double* src2, int32_t src2RowStride, int32_t src2ElemStride, int32_t src2Width, int32_t src2Height,
                                 double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_tat_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                 int32_t src1Width, int32_t src1Height,
                                 const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2Width, int32_t src2Height,
                                 double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);

/* dst[k] = src1 * src2[k] */
vmkmStatusCode vmkmMul_mma_32f(const float* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                               const float* src2, int32_t src2ObjStride, int32_t src2RowStride, int32_t src2ElemStride,
                               int32_t src2Width, int32_t src2Height,
                               float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_mma_32f_L(const float* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                                 const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2RowStride, int32_t src2ElemStride,
                                 int32_t src2Width, int32_t src2Height,
                                 float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_mma_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1Width, int32_t src1Height,
                                 const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                 int32_t src2Width, int32_t src2Height,
                                 float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);
vmkmStatusCode vmkmMul_mma_64f(const double* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                               const double* src2, int32_t src2ObjStride, int32_t src2RowStride, int32_t src2ElemStride,
                               int32_t src2Width, int32_t src2Height,
                               double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_mma_64f_L(const double* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                                 const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2RowStride, int32_t src2ElemStride,
                                 int32_t src2Width, int32_t src2Height,
                                 double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_mma_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1Width, int32_t src1Height,
                                 const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                 int32_t src2Width, int32_t src2Height,
                                 double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);

/* dst[k] = src1 * transpose(src2[k]) */
vmkmStatusCode vmkmMul_mta_32f(const float* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                               const float* src2, int32_t src2ObjStride, int32_t src2RowStride, int32_t src2ElemStride,
                               int32_t src2Width, int32_t src2Height,
                               float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_mta_32f_L(const float* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                                 const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2RowStride, int32_t src2ElemStride,
                                 int32_t src2Width, int32_t src2Height,
                                 float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_mta_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1Width, int32_t src1Height,
                                 const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                 int32_t src2Width, int32_t src2Height,
                                 float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);
vmkmStatusCode vmkmMul_mta_64f(const double* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                               const double* src2, int32_t src2ObjStride, int32_t src2RowStride, int32_t src2ElemStride,
                               int32_t src2Width, int32_t src2Height,
                               double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_mta_64f_L(const double* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                                 const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2RowStride, int32_t src2ElemStride,
                                 int32_t src2Width, int32_t src2Height,
                                 double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_mta_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1Width, int32_t src1Height,
                                 const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                 int32_t src2Width, int32_t src2Height,
                                 double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);

/* dst[k] = transpose(src1) * src2[k] */
vmkmStatusCode vmkmMul_tma_32f(const float* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                               const float* src2, int32_t src2ObjStride, int32_t src2RowStride, int32_t src2ElemStride,
                               int32_t src2Width, int32_t src2Height,
                               float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_tma_32f_L(const float* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                                 const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2RowStride, int32_t src2ElemStride,
                                 int32_t src2Width, int32_t src2Height,
                                 float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_tma_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1Width, int32_t src1Height,
                                 const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                 int32_t src2Width, int32_t src2Height,
                                 float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);
vmkmStatusCode vmkmMul_tma_64f(const double* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                               const double* src2, int32_t src2ObjStride, int32_t src2RowStride, int32_t src2ElemStride,
                               int32_t src2Width, int32_t src2Height,
                               double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_tma_64f_L(const double* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                                 const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2RowStride, int32_t src2ElemStride,
                                 int32_t src2Width, int32_t src2Height,
                                 double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_tma_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1Width, int32_t src1Height,
                                 const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                 int32_t src2Width, int32_t src2Height,
                                 double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);

/* dst[k] = transpose(src1) * transpose(src2[k]) */
vmkmStatusCode vmkmMul_tta_32f(const float* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                               const float* src2, int32_t src2ObjStride, int32_t src2RowStride, int32_t src2ElemStride,
                               int32_t src2Width, int32_t src2Height,
                               float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_tta_32f_L(const float* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                                 const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2RowStride, int32_t src2ElemStride,
                                 int32_t src2Width, int32_t src2Height,
                                 float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_tta_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1Width, int32_t src1Height,
                                 const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                 int32_t src2Width, int32_t src2Height,
                                 float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);
vmkmStatusCode vmkmMul_tta_64f(const double* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                               const double* src2, int32_t src2ObjStride, int32_t src2RowStride, int32_t src2ElemStride,
                               int32_t src2Width, int32_t src2Height,
                               double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_tta_64f_L(const double* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                                 const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2RowStride, int32_t src2ElemStride,
                                 int32_t src2Width, int32_t src2Height,
                                 double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_tta_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1Width, int32_t src1Height,
                                 const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                 int32_t src2Width, int32_t src2Height,
                                 double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);

/* dst[k] = src1[k] * src2[k] */
vmkmStatusCode vmkmMul_mama_32f(const float* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                                int32_t src1Width, int32_t src1Height,
                                const float* src2, int32_t src2ObjStride, int32_t src2RowStride, int32_t src2ElemStride,
                                int32_t src2Width, int32_t src2Height,
                                float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_mama_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                  int32_t src1Width, int32_t src1Height,
                                  const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2RowStride, int32_t src2ElemStride,
                                  int32_t src2Width, int32_t src2Height,
                                  float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_mama_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                  int32_t src1Width, int32_t src1Height,
                                  const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                  int32_t src2Width, int32_t src2Height,
                                  float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);
vmkmStatusCode vmkmMul_mama_64f(const double* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                                int32_t src1Width, int32_t src1Height,
                                const double* src2, int32_t src2ObjStride, int32_t src2RowStride, int32_t src2ElemStride,
                                int32_t src2Width, int32_t src2Height,
                                double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_mama_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                  int32_t src1Width, int32_t src1Height,
                                  const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2RowStride, int32_t src2ElemStride,
                                  int32_t src2Width, int32_t src2Height,
                                  double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_mama_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                  int32_t src1Width, int32_t src1Height,
                                  const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                  int32_t src2Width, int32_t src2Height,
                                  double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);

/* dst[k] = src1[k] * transpose(src2[k]) */
vmkmStatusCode vmkmMul_mata_32f(const float* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                                int32_t src1Width, int32_t src1Height,
                                const float* src2, int32_t src2ObjStride, int32_t src2RowStride, int32_t src2ElemStride,
                                int32_t src2Width, int32_t src2Height,
                                float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_mata_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                  int32_t src1Width, int32_t src1Height,
                                  const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2RowStride, int32_t src2ElemStride,
                                  int32_t src2Width, int32_t src2Height,
                                  float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_mata_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                  int32_t src1Width, int32_t src1Height,
                                  const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                  int32_t src2Width, int32_t src2Height,
                                  float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);
vmkmStatusCode vmkmMul_mata_64f(const double* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                                int32_t src1Width, int32_t src1Height,
                                const double* src2, int32_t src2ObjStride, int32_t src2RowStride, int32_t src2ElemStride,
                                int32_t src2Width, int32_t src2Height,
                                double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_mata_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                  int32_t src1Width, int32_t src1Height,
                                  const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2RowStride, int32_t src2ElemStride,
                                  int32_t src2Width, int32_t src2Height,
                                  double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_mata_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                  int32_t src1Width, int32_t src1Height,
                                  const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                  int32_t src2Width, int32_t src2Height,
                                  double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);

/* dst[k] = transpose(src1[k]) * src2[k] */
vmkmStatusCode vmkmMul_tama_32f(const float* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                                int32_t src1Width, int32_t src1Height,
                                const float* src2, int32_t src2ObjStride, int32_t src2RowStride, int32_t src2ElemStride,
                                int32_t src2Width, int32_t src2Height,
                                float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_tama_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                  int32_t src1Width, int32_t src1Height,
                                  const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2RowStride, int32_t src2ElemStride,
                                  int32_t src2Width, int32_t src2Height,
                                  float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_tama_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                  int32_t src1Width, int32_t src1Height,
                                  const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                  int32_t src2Width, int32_t src2Height,
                                  float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);
vmkmStatusCode vmkmMul_tama_64f(const double* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                                int32_t src1Width, int32_t src1Height,
                                const double* src2, int32_t src2ObjStride, int32_t src2RowStride, int32_t src2ElemStride,
                                int32_t src2Width, int32_t src2Height,
                                double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_tama_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                  int32_t src1Width, int32_t src1Height,
                                  const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2RowStride, int32_t src2ElemStride,
                                  int32_t src2Width, int32_t src2Height,
                                  double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_tama_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                  int32_t src1Width, int32_t src1Height,
                                  const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                  int32_t src2Width, int32_t src2Height,
                                  double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);

/* dst[k] = transpose(src1[k]) * transpose(src2[k]) */
vmkmStatusCode vmkmMul_tata_32f(const float* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                                int32_t src1Width, int32_t src1Height,
                                const float* src2, int32_t src2ObjStride, int32_t src2RowStride, int32_t src2ElemStride,
                                int32_t src2Width, int32_t src2Height,
                                float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_tata_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                  int32_t src1Width, int32_t src1Height,
                                  const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2RowStride, int32_t src2ElemStride,
                                  int32_t src2Width, int32_t src2Height,
                                  float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_tata_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                  int32_t src1Width, int32_t src1Height,
                                  const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                  int32_t src2Width, int32_t src2Height,
                                  float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);
vmkmStatusCode vmkmMul_tata_64f(const double* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                                int32_t src1Width, int32_t src1Height,
                                const double* src2, int32_t src2ObjStride, int32_t src2RowStride, int32_t src2ElemStride,
                                int32_t src2Width, int32_t src2Height,
                                double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_tata_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                  int32_t src1Width, int32_t src1Height,
                                  const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2RowStride, int32_t src2ElemStride,
                                  int32_t src2Width, int32_t src2Height,
                                  double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_tata_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                  int32_t src1Width, int32_t src1Height,
                                  const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                  int32_t src2Width, int32_t src2Height,
                                  double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);

/* dst = src1 * src2, each of 16 adjacent floats, row by row. `dst` may overlap the sources in any way. Checks null pointers only. */
vmkmStatusCode vmkmMul_mm4x4_32f(const float* src1, const float* src2, float* dst);

/*
 * Mul: matrices times vectors.
 *
 * `width` and `height` are those of the matrix as stored, also when it is used transposed. The destination has as many elements as
 * the matrix, as used, has rows.
 * Works in place when the matrices are square, of order 2 to 6.
 * Returns the argument statuses, or vmkmErrShapeMismatch when the length of the vector does not fit the matrix.
 */

/* dst = src1 * src2 */
vmkmStatusCode vmkmMul_mv_32f(const float* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                              const float* src2, int32_t src2ElemStride, int32_t src2Length,
                              float* dst, int32_t dstElemStride);
vmkmStatusCode vmkmMul_mv_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1Width, int32_t src1Height,
                                const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2Length,
                                float* const* dstElemPtrs, int32_t dstOffset);
vmkmStatusCode vmkmMul_mv_64f(const double* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                              const double* src2, int32_t src2ElemStride, int32_t src2Length,
                              double* dst, int32_t dstElemStride);
vmkmStatusCode vmkmMul_mv_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1Width, int32_t src1Height,
                                const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2Length,
                                double* const* dstElemPtrs, int32_t dstOffset);

/* dst = transpose(src1) * src2 */
vmkmStatusCode vmkmMul_tv_32f(const float* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                              const float* src2, int32_t src2ElemStride, int32_t src2Length,
                              float* dst, int32_t dstElemStride);
vmkmStatusCode vmkmMul_tv_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1Width, int32_t src1Height,
                                const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2Length,
                                float* const* dstElemPtrs, int32_t dstOffset);
vmkmStatusCode vmkmMul_tv_64f(const double* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                              const double* src2, int32_t src2ElemStride, int32_t src2Length,
                              double* dst, int32_t dstElemStride);
vmkmStatusCode vmkmMul_tv_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1Width, int32_t src1Height,
                                const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2Length,
                                double* const* dstElemPtrs, int32_t dstOffset);

/* dst[k] = src1 * src2[k] */
vmkmStatusCode vmkmMul_mva_32f(const float* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                               const float* src2, int32_t src2ObjStride, int32_t src2ElemStride, int32_t src2Length,
                               float* dst, int32_t dstObjStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_mva_32f_L(const float* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                                 const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride, int32_t src2Length,
                                 float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_mva_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1Width, int32_t src1Height,
                                 const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride, int32_t src2Length,
                                 float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);
vmkmStatusCode vmkmMul_mva_64f(const double* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                               const double* src2, int32_t src2ObjStride, int32_t src2ElemStride, int32_t src2Length,
                               double* dst, int32_t dstObjStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_mva_64f_L(const double* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                                 const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride, int32_t src2Length,
                                 double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_mva_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1Width, int32_t src1Height,
                                 const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride, int32_t src2Length,
                                 double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);

/* dst[k] = transpose(src1) * src2[k] */
vmkmStatusCode vmkmMul_tva_32f(const float* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                               const float* src2, int32_t src2ObjStride, int32_t src2ElemStride, int32_t src2Length,
                               float* dst, int32_t dstObjStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_tva_32f_L(const float* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                                 const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride, int32_t src2Length,
                                 float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_tva_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1Width, int32_t src1Height,
                                 const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride, int32_t src2Length,
                                 float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);
vmkmStatusCode vmkmMul_tva_64f(const double* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                               const double* src2, int32_t src2ObjStride, int32_t src2ElemStride, int32_t src2Length,
                               double* dst, int32_t dstObjStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_tva_64f_L(const double* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                                 const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride, int32_t src2Length,
                                 double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_tva_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1Width, int32_t src1Height,
                                 const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride, int32_t src2Length,
                                 double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);

/* dst[k] = src1[k] * src2 */
vmkmStatusCode vmkmMul_mav_32f(const float* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                               int32_t src1Width, int32_t src1Height,
                               const float* src2, int32_t src2ElemStride, int32_t src2Length,
                               float* dst, int32_t dstObjStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_mav_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                 int32_t src1Width, int32_t src1Height,
                                 const float* src2, int32_t src2ElemStride, int32_t src2Length,
                                 float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_mav_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                 int32_t src1Width, int32_t src1Height,
                                 const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2Length,
                                 float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);
vmkmStatusCode vmkmMul_mav_64f(const double* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                               int32_t src1Width, int32_t src1Height,
                               const double* src2, int32_t src2ElemStride, int32_t src2Length,
                               double* dst, int32_t dstObjStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_mav_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                 int32_t src1Width, int32_t src1Height,
                                 const double* src2, int32_t src2ElemStride, int32_t src2Length,
                                 double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_mav_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                 int32_t src1Width, int32_t src1Height,
                                 const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2Length,
                                 double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);

/* dst[k] = transpose(src1[k]) * src2 */
vmkmStatusCode vmkmMul_tav_32f(const float* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                               int32_t src1Width, int32_t src1Height,
                               const float* src2, int32_t src2ElemStride, int32_t src2Length,
                               float* dst, int32_t dstObjStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_tav_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                 int32_t src1Width, int32_t src1Height,
                                 const float* src2, int32_t src2ElemStride, int32_t src2Length,
                                 float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_tav_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                 int32_t src1Width, int32_t src1Height,
                                 const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2Length,
                                 float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);
vmkmStatusCode vmkmMul_tav_64f(const double* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                               int32_t src1Width, int32_t src1Height,
                               const double* src2, int32_t src2ElemStride, int32_t src2Length,
                               double* dst, int32_t dstObjStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_tav_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                 int32_t src1Width, int32_t src1Height,
                                 const double* src2, int32_t src2ElemStride, int32_t src2Length,
                                 double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_tav_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                 int32_t src1Width, int32_t src1Height,
                                 const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2Length,
                                 double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);

/* dst[k] = src1[k] * src2[k] */
vmkmStatusCode vmkmMul_mava_32f(const float* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                                int32_t src1Width, int32_t src1Height,
                                const float* src2, int32_t src2ObjStride, int32_t src2ElemStride, int32_t src2Length,
                                float* dst, int32_t dstObjStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_mava_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                  int32_t src1Width, int32_t src1Height,
                                  const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride, int32_t src2Length,
                                  float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_mava_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                  int32_t src1Width, int32_t src1Height,
                                  const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride, int32_t src2Length,
                                  float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);
vmkmStatusCode vmkmMul_mava_64f(const double* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                                int32_t src1Width, int32_t src1Height,
                                const double* src2, int32_t src2ObjStride, int32_t src2ElemStride, int32_t src2Length,
                                double* dst, int32_t dstObjStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_mava_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                  int32_t src1Width, int32_t src1Height,
                                  const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride, int32_t src2Length,
                                  double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_mava_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                  int32_t src1Width, int32_t src1Height,
                                  const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride, int32_t src2Length,
                                  double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);

/* dst[k] = transpose(src1[k]) * src2[k] */
vmkmStatusCode vmkmMul_tava_32f(const float* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                                int32_t src1Width, int32_t src1Height,
                                const float* src2, int32_t src2ObjStride, int32_t src2ElemStride, int32_t src2Length,
                                float* dst, int32_t dstObjStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_tava_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                  int32_t src1Width, int32_t src1Height,
                                  const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride, int32_t src2Length,
                                  float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_tava_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                  int32_t src1Width, int32_t src1Height,
                                  const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride, int32_t src2Length,
                                  float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);
vmkmStatusCode vmkmMul_tava_64f(const double* src1, int32_t src1ObjStride, int32_t src1RowStride, int32_t src1ElemStride,
                                int32_t src1Width, int32_t src1Height,
                                const double* src2, int32_t src2ObjStride, int32_t src2ElemStride, int32_t src2Length,
                                double* dst, int32_t dstObjStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_tava_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1RowStride, int32_t src1ElemStride,
                                  int32_t src1Width, int32_t src1Height,
                                  const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride, int32_t src2Length,
                                  double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmMul_tava_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                  int32_t src1Width, int32_t src1Height,
                                  const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride, int32_t src2Length,
                                  double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);

/*
 * Gaxpy: a matrix times a vector, plus a vector.
 *
 * The name has no letter for `src3` where it is of the same kind as `src2`. The destination has as many elements as the matrix has rows.
 * Works in place: `dst` may be `src3`, and `src2` when the matrix is square, of order 2 to 6.
 * Returns the argument statuses, or vmkmErrShapeMismatch when the length of a vector does not fit the matrix.
 */

/* dst = src1 * src2 + src3 */
vmkmStatusCode vmkmGaxpy_mv_32f(const float* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                                const float* src2, int32_t src2ElemStride, int32_t src2Length,
                                const float* src3, int32_t src3ElemStride, int32_t src3Length,
                                float* dst, int32_t dstElemStride);
vmkmStatusCode vmkmGaxpy_mv_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1Width, int32_t src1Height,
                                  const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2Length,
                                  const float* const* src3ElemPtrs, int32_t src3Offset, int32_t src3Length,
                                  float* const* dstElemPtrs, int32_t dstOffset);
vmkmStatusCode vmkmGaxpy_mv_64f(const double* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                                const double* src2, int32_t src2ElemStride, int32_t src2Length,
                                const double* src3, int32_t src3ElemStride, int32_t src3Length,
                                double* dst, int32_t dstElemStride);
vmkmStatusCode vmkmGaxpy_mv_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1Width, int32_t src1Height,
                                  const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2Length,
                                  const double* const* src3ElemPtrs, int32_t src3Offset, int32_t src3Length,
                                  double* const* dstElemPtrs, int32_t dstOffset);

/* dst[k] = src1 * src2[k] + src3[k] */
vmkmStatusCode vmkmGaxpy_mva_32f(const float* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                                 const float* src2, int32_t src2ObjStride, int32_t src2ElemStride, int32_t src2Length,
                                 const float* src3, int32_t src3ObjStride, int32_t src3ElemStride, int32_t src3Length,
                                 float* dst, int32_t dstObjStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmGaxpy_mva_32f_L(const float* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                                   const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride, int32_t src2Length,
                                   const float* const* src3ObjPtrs, int32_t src3Offset, int32_t src3ElemStride, int32_t src3Length,
                                   float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmGaxpy_mva_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1Width, int32_t src1Height,
                                   const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride, int32_t src2Length,
                                   const float* const* src3ElemPtrs, int32_t src3Offset, int32_t src3ObjStride, int32_t src3Length,
                                   float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);
vmkmStatusCode vmkmGaxpy_mva_64f(const double* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                                 const double* src2, int32_t src2ObjStride, int32_t src2ElemStride, int32_t src2Length,
                                 const double* src3, int32_t src3ObjStride, int32_t src3ElemStride, int32_t src3Length,
                                 double* dst, int32_t dstObjStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmGaxpy_mva_64f_L(const double* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                                   const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride, int32_t src2Length,
                                   const double* const* src3ObjPtrs, int32_t src3Offset, int32_t src3ElemStride, int32_t src3Length,
                                   double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmGaxpy_mva_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1Width, int32_t src1Height,
                                   const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride, int32_t src2Length,
                                   const double* const* src3ElemPtrs, int32_t src3Offset, int32_t src3ObjStride, int32_t src3Length,
                                   double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);

/* dst[k] = src1 * src2[k] + src3 */
vmkmStatusCode vmkmGaxpy_mvav_32f(const float* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                                  const float* src2, int32_t src2ObjStride, int32_t src2ElemStride, int32_t src2Length,
                                  const float* src3, int32_t src3ElemStride, int32_t src3Length,
                                  float* dst, int32_t dstObjStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmGaxpy_mvav_32f_L(const float* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                                    const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride, int32_t src2Length,
                                    const float* src3, int32_t src3ElemStride, int32_t src3Length,
                                    float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmGaxpy_mvav_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1Width, int32_t src1Height,
                                    const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride, int32_t src2Length,
                                    const float* const* src3ElemPtrs, int32_t src3Offset, int32_t src3Length,
                                    float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);
vmkmStatusCode vmkmGaxpy_mvav_64f(const double* src1, int32_t src1RowStride, int32_t src1ElemStride, int32_t src1Width, int32_t src1Height,
                                  const double* src2, int32_t src2ObjStride, int32_t src2ElemStride, int32_t src2Length,
                                  const double* src3, int32_t src3ElemStride, int32_t src3Length,
                                  double* dst, int32_t dstObjStride, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmGaxpy_mvav_64f_L(const double* src1, int32_t src1RowStride, int32_t src1ElemStride,
                                    int32_t src1Width, int32_t src1Height,
                                    const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride, int32_t src2Length,
                                    const double* src3, int32_t src3ElemStride, int32_t src3Length,
                                    double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride, int32_t count);
vmkmStatusCode vmkmGaxpy_mvav_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1Width, int32_t src1Height,
                                    const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride, int32_t src2Length,
                                    const double* const* src3ElemPtrs, int32_t src3Offset, int32_t src3Length,
                                    double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride, int32_t count);

/*
 * DotProduct: of vectors.
 *
 * `dst` receives one number for each object, without gaps, in every description.
 * Returns the argument statuses.
 */

/* dst[0] = src1 . src2 */
vmkmStatusCode vmkmDotProduct_vv_32f(const float* src1, int32_t src1ElemStride,
                                     const float* src2, int32_t src2ElemStride,
                                     float* dst, int32_t length);
vmkmStatusCode vmkmDotProduct_vv_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset,
                                       const float* const* src2ElemPtrs, int32_t src2Offset,
                                       float* dst, int32_t length);
vmkmStatusCode vmkmDotProduct_vv_64f(const double* src1, int32_t src1ElemStride,
                                     const double* src2, int32_t src2ElemStride,
                                     double* dst, int32_t length);
vmkmStatusCode vmkmDotProduct_vv_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset,
                                       const double* const* src2ElemPtrs, int32_t src2Offset,
                                       double* dst, int32_t length);

/* dst[k] = src1[k] . src2 */
vmkmStatusCode vmkmDotProduct_vav_32f(const float* src1, int32_t src1ObjStride, int32_t src1ElemStride,
                                      const float* src2, int32_t src2ElemStride,
                                      float* dst, int32_t length, int32_t count);
vmkmStatusCode vmkmDotProduct_vav_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1ElemStride,
                                        const float* src2, int32_t src2ElemStride,
                                        float* dst, int32_t length, int32_t count);
vmkmStatusCode vmkmDotProduct_vav_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                        const float* const* src2ElemPtrs, int32_t src2Offset,
                                        float* dst, int32_t length, int32_t count);
vmkmStatusCode vmkmDotProduct_vav_64f(const double* src1, int32_t src1ObjStride, int32_t src1ElemStride,
                                      const double* src2, int32_t src2ElemStride,
                                      double* dst, int32_t length, int32_t count);
vmkmStatusCode vmkmDotProduct_vav_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1ElemStride,
                                        const double* src2, int32_t src2ElemStride,
                                        double* dst, int32_t length, int32_t count);
vmkmStatusCode vmkmDotProduct_vav_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                        const double* const* src2ElemPtrs, int32_t src2Offset,
                                        double* dst, int32_t length, int32_t count);

/* dst[k] = src1[k] . src2[k] */
vmkmStatusCode vmkmDotProduct_vava_32f(const float* src1, int32_t src1ObjStride, int32_t src1ElemStride,
                                       const float* src2, int32_t src2ObjStride, int32_t src2ElemStride,
                                       float* dst, int32_t length, int32_t count);
vmkmStatusCode vmkmDotProduct_vava_32f_L(const float* const* src1ObjPtrs, int32_t src1Offset, int32_t src1ElemStride,
                                         const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride,
                                         float* dst, int32_t length, int32_t count);
vmkmStatusCode vmkmDotProduct_vava_32f_P(const float* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                         const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                         float* dst, int32_t length, int32_t count);
vmkmStatusCode vmkmDotProduct_vava_64f(const double* src1, int32_t src1ObjStride, int32_t src1ElemStride,
                                       const double* src2, int32_t src2ObjStride, int32_t src2ElemStride,
                                       double* dst, int32_t length, int32_t count);
vmkmStatusCode vmkmDotProduct_vava_64f_L(const double* const* src1ObjPtrs, int32_t src1Offset, int32_t src1ElemStride,
                                         const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride,
                                         double* dst, int32_t length, int32_t count);
vmkmStatusCode vmkmDotProduct_vava_64f_P(const double* const* src1ElemPtrs, int32_t src1Offset, int32_t src1ObjStride,
                                         const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                         double* dst, int32_t length, int32_t count);

/*
 * L2Norm: the length of a vector, the square root of the sum of its squares. Nothing is scaled: squares of large elements can overflow, and
 * those of small ones lose digits or vanish.
 *
 * `dst` receives one number for each object, without gaps, in every description.
 * Returns the argument statuses.
 */

/* dst[0] = |src| */
vmkmStatusCode vmkmL2Norm_v_32f(const float* src, int32_t srcElemStride, float* dst, int32_t length);
vmkmStatusCode vmkmL2Norm_v_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, float* dst, int32_t length);
vmkmStatusCode vmkmL2Norm_v_64f(const double* src, int32_t srcElemStride, double* dst, int32_t length);
vmkmStatusCode vmkmL2Norm_v_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, double* dst, int32_t length);

/* dst[k] = |src[k]| */
vmkmStatusCode vmkmL2Norm_va_32f(const float* src, int32_t srcObjStride, int32_t srcElemStride, float* dst, int32_t length, int32_t count);
vmkmStatusCode vmkmL2Norm_va_32f_L(const float* const* srcObjPtrs, int32_t srcOffset, int32_t srcElemStride,
                                   float* dst, int32_t length, int32_t count);
vmkmStatusCode vmkmL2Norm_va_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                   float* dst, int32_t length, int32_t count);
vmkmStatusCode vmkmL2Norm_va_64f(const double* src, int32_t srcObjStride, int32_t srcElemStride,
                                 double* dst, int32_t length, int32_t count);
vmkmStatusCode vmkmL2Norm_va_64f_L(const double* const* srcObjPtrs, int32_t srcOffset, int32_t srcElemStride,
                                   double* dst, int32_t length, int32_t count);
vmkmStatusCode vmkmL2Norm_va_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                   double* dst, int32_t length, int32_t count);

/*
 * Trace: the sum of the diagonal of a square matrix of `order` rows.
 *
 * `dst` receives one number for each object, without gaps, in every description.
 * Returns the argument statuses.
 */

/* dst[0] = trace(src) */
vmkmStatusCode vmkmTrace_m_32f(const float* src, int32_t srcRowStride, int32_t srcElemStride, int32_t order, float* dst);
vmkmStatusCode vmkmTrace_m_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, int32_t order, float* dst);
vmkmStatusCode vmkmTrace_m_64f(const double* src, int32_t srcRowStride, int32_t srcElemStride, int32_t order, double* dst);
vmkmStatusCode vmkmTrace_m_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, int32_t order, double* dst);

/* dst[k] = trace(src[k]) */
vmkmStatusCode vmkmTrace_ma_32f(const float* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                int32_t order, float* dst, int32_t count);
vmkmStatusCode vmkmTrace_ma_32f_L(const float* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
                                  int32_t order, float* dst, int32_t count);
vmkmStatusCode vmkmTrace_ma_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                  int32_t order, float* dst, int32_t count);
vmkmStatusCode vmkmTrace_ma_64f(const double* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                int32_t order, double* dst, int32_t count);
vmkmStatusCode vmkmTrace_ma_64f_L(const double* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
                                  int32_t order, double* dst, int32_t count);
vmkmStatusCode vmkmTrace_ma_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                  int32_t order, double* dst, int32_t count);

/*
 * FrobNorm: the square root of the sum of the squares of all elements. Nothing is scaled: squares of large elements can overflow, and those
 * of small ones lose digits or vanish.
 *
 * `dst` receives one number for each object, without gaps, in every description.
 * Returns the argument statuses.
 */

/* dst[0] = |src| */
vmkmStatusCode vmkmFrobNorm_m_32f(const float* src, int32_t srcRowStride, int32_t srcElemStride, int32_t width, int32_t height, float* dst);
vmkmStatusCode vmkmFrobNorm_m_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, int32_t width, int32_t height, float* dst);
vmkmStatusCode vmkmFrobNorm_m_64f(const double* src, int32_t srcRowStride, int32_t srcElemStride,
                                  int32_t width, int32_t height, double* dst);
vmkmStatusCode vmkmFrobNorm_m_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, int32_t width, int32_t height, double* dst);

/* dst[k] = |src[k]| */
vmkmStatusCode vmkmFrobNorm_ma_32f(const float* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                   int32_t width, int32_t height, float* dst, int32_t count);
vmkmStatusCode vmkmFrobNorm_ma_32f_L(const float* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
                                     int32_t width, int32_t height, float* dst, int32_t count);
vmkmStatusCode vmkmFrobNorm_ma_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                     int32_t width, int32_t height, float* dst, int32_t count);
vmkmStatusCode vmkmFrobNorm_ma_64f(const double* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                   int32_t width, int32_t height, double* dst, int32_t count);
vmkmStatusCode vmkmFrobNorm_ma_64f_L(const double* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
                                     int32_t width, int32_t height, double* dst, int32_t count);
vmkmStatusCode vmkmFrobNorm_ma_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                     int32_t width, int32_t height, double* dst, int32_t count);

/*
 * Det: determinants of square matrices.
 *
 * `dst` receives one number for each matrix, without gaps, in every description. Whatever overflows or vanishes on the way, it is right if
 * the type can hold it. Orders 3 to 6 are exact for integers that are not large, but lose digits of nearly singular matrices, which
 * LUDecomp keeps.
 * `scratch` has room for order * (order + 1) elements. Orders up to 32 leave it alone, but it must not be null.
 * Returns the argument statuses.
 */

/* dst[0] = det(src) */
vmkmStatusCode vmkmDet_m_32f(const float* src, int32_t srcRowStride, int32_t srcElemStride,
                             int32_t order, float* scratch, float* dst);
vmkmStatusCode vmkmDet_m_32f_P(const float* const* srcElemPtrs, int32_t srcOffset,
                               int32_t order, float* scratch, float* dst);
vmkmStatusCode vmkmDet_m_64f(const double* src, int32_t srcRowStride, int32_t srcElemStride,
                             int32_t order, double* scratch, double* dst);
vmkmStatusCode vmkmDet_m_64f_P(const double* const* srcElemPtrs, int32_t srcOffset,
                               int32_t order, double* scratch, double* dst);

/* dst[k] = det(src[k]) */
vmkmStatusCode vmkmDet_ma_32f(const float* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                              int32_t order, float* scratch, float* dst, int32_t count);
vmkmStatusCode vmkmDet_ma_32f_L(const float* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
                                int32_t order, float* scratch, float* dst, int32_t count);
vmkmStatusCode vmkmDet_ma_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                int32_t order, float* scratch, float* dst, int32_t count);
vmkmStatusCode vmkmDet_ma_64f(const double* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                              int32_t order, double* scratch, double* dst, int32_t count);
vmkmStatusCode vmkmDet_ma_64f_L(const double* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
                                int32_t order, double* scratch, double* dst, int32_t count);
vmkmStatusCode vmkmDet_ma_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                int32_t order, double* scratch, double* dst, int32_t count);

/*
 * Invert: inverses of square matrices.
 *
 * A matrix is singular when one of its rows is 0 or, but for rounding errors, a combination of the others. Units do not matter: rows and
 * columns may have their own, however far apart, and all elements may be small or large. The inverse of a matrix with a NaN or an infinity
 * is all NaNs; only of order 1, a NaN is singular, and an infinity has the inverse 0.
 * `scratch` has room for order * (order + 1) elements. Orders up to 32 leave it alone, but it must not be null.
 * Works in place.
 * Returns the argument statuses, or vmkmErrSingularMatrix: nothing is written for a singular matrix of any order.
 */

/* dst = src^-1 */
vmkmStatusCode vmkmInvert_m_32f(const float* src, int32_t srcRowStride, int32_t srcElemStride,
                                float* scratch,
                                float* dst, int32_t dstRowStride, int32_t dstElemStride,
                                int32_t order);
vmkmStatusCode vmkmInvert_m_32f_P(const float* const* srcElemPtrs, int32_t srcOffset,
                                  float* scratch,
                                  float* const* dstElemPtrs, int32_t dstOffset,
                                  int32_t order);
vmkmStatusCode vmkmInvert_m_64f(const double* src, int32_t srcRowStride, int32_t srcElemStride,
                                double* scratch,
                                double* dst, int32_t dstRowStride, int32_t dstElemStride,
                                int32_t order);
vmkmStatusCode vmkmInvert_m_64f_P(const double* const* srcElemPtrs, int32_t srcOffset,
                                  double* scratch,
                                  double* const* dstElemPtrs, int32_t dstOffset,
                                  int32_t order);

/* dst[k] = src[k]^-1 */
vmkmStatusCode vmkmInvert_ma_32f(const float* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                 float* scratch,
                                 float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                                 int32_t order, int32_t count);
vmkmStatusCode vmkmInvert_ma_32f_L(const float* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
                                   float* scratch,
                                   float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                   int32_t order, int32_t count);
vmkmStatusCode vmkmInvert_ma_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                   float* scratch,
                                   float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                   int32_t order, int32_t count);
vmkmStatusCode vmkmInvert_ma_64f(const double* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                 double* scratch,
                                 double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                                 int32_t order, int32_t count);
vmkmStatusCode vmkmInvert_ma_64f_L(const double* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
                                   double* scratch,
                                   double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                   int32_t order, int32_t count);
vmkmStatusCode vmkmInvert_ma_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                   double* scratch,
                                   double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                   int32_t order, int32_t count);

/*
 * LUDecomp: the triangular factors of square matrices of `order` rows, by Gaussian elimination with partial pivoting.
 *
 * Row i of the factors is row pivotOrder[i] of `dst`: left of column i the lower factor, whose diagonal of ones is not stored, and
 * from column i on the upper factor. Row i of their product is row pivotOrder[i] of `src`.
 * `pivotOrder` receives `order` numbers for each matrix, without gaps, in every description. It must not overlap the matrices.
 * Works in place.
 * Returns the argument statuses, or vmkmErrSingularMatrix when a pivot is too small: for orders 3 to 6 below twice the smallest normal
 * number, for others not above the machine epsilon. A column whose elements are all below 1 is judged as if a power of two had brought
 * the largest to 1 or more; beside larger columns, up to `order` times as strictly. Because of rounding, many a singular matrix passes.
 * `pivotOrder` is an order of all rows in any case.
 */

/* The factors of src */
vmkmStatusCode vmkmLUDecomp_m_32f(const float* src, int32_t srcRowStride, int32_t srcElemStride,
                                  int32_t* pivotOrder,
                                  float* dst, int32_t dstRowStride, int32_t dstElemStride,
                                  int32_t order);
vmkmStatusCode vmkmLUDecomp_m_32f_P(const float* const* srcElemPtrs, int32_t srcOffset,
                                    int32_t* pivotOrder,
                                    float* const* dstElemPtrs, int32_t dstOffset,
                                    int32_t order);
vmkmStatusCode vmkmLUDecomp_m_64f(const double* src, int32_t srcRowStride, int32_t srcElemStride,
                                  int32_t* pivotOrder,
                                  double* dst, int32_t dstRowStride, int32_t dstElemStride,
                                  int32_t order);
vmkmStatusCode vmkmLUDecomp_m_64f_P(const double* const* srcElemPtrs, int32_t srcOffset,
                                    int32_t* pivotOrder,
                                    double* const* dstElemPtrs, int32_t dstOffset,
                                    int32_t order);

/* The factors of src[k] */
vmkmStatusCode vmkmLUDecomp_ma_32f(const float* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                   int32_t* pivotOrder,
                                   float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                                   int32_t order, int32_t count);
vmkmStatusCode vmkmLUDecomp_ma_32f_L(const float* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
                                     int32_t* pivotOrder,
                                     float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                     int32_t order, int32_t count);
vmkmStatusCode vmkmLUDecomp_ma_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                     int32_t* pivotOrder,
                                     float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                     int32_t order, int32_t count);
vmkmStatusCode vmkmLUDecomp_ma_64f(const double* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                   int32_t* pivotOrder,
                                   double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                                   int32_t order, int32_t count);
vmkmStatusCode vmkmLUDecomp_ma_64f_L(const double* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
                                     int32_t* pivotOrder,
                                     double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                     int32_t order, int32_t count);
vmkmStatusCode vmkmLUDecomp_ma_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                     int32_t* pivotOrder,
                                     double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                     int32_t order, int32_t count);

/*
 * LUBackSubst: solves systems of `order` linear equations, whose matrix LUDecomp has factored, for the right-hand side `src2`.
 *
 * `src` and `pivotOrder` are what LUDecomp gave, in any description. What is in `pivotOrder` is not checked.
 * Works in place: `dst` may be `src2`. Numbers on the way may be up to 65536 times as large as the type can hold.
 * Returns the argument statuses. A zero on the diagonal of the upper factor gives infinities and NaNs.
 */

/* A * dst = src2, where src are the factors of A */
vmkmStatusCode vmkmLUBackSubst_mv_32f(const float* src, int32_t srcRowStride, int32_t srcElemStride,
                                      const int32_t* pivotOrder,
                                      const float* src2, int32_t src2ElemStride,
                                      float* dst, int32_t dstElemStride,
                                      int32_t order);
vmkmStatusCode vmkmLUBackSubst_mv_32f_P(const float* const* srcElemPtrs, int32_t srcOffset,
                                        const int32_t* pivotOrder,
                                        const float* const* src2ElemPtrs, int32_t src2Offset,
                                        float* const* dstElemPtrs, int32_t dstOffset,
                                        int32_t order);
vmkmStatusCode vmkmLUBackSubst_mv_64f(const double* src, int32_t srcRowStride, int32_t srcElemStride,
                                      const int32_t* pivotOrder,
                                      const double* src2, int32_t src2ElemStride,
                                      double* dst, int32_t dstElemStride,
                                      int32_t order);
vmkmStatusCode vmkmLUBackSubst_mv_64f_P(const double* const* srcElemPtrs, int32_t srcOffset,
                                        const int32_t* pivotOrder,
                                        const double* const* src2ElemPtrs, int32_t src2Offset,
                                        double* const* dstElemPtrs, int32_t dstOffset,
                                        int32_t order);

/* A * dst[k] = src2[k] */
vmkmStatusCode vmkmLUBackSubst_mva_32f(const float* src, int32_t srcRowStride, int32_t srcElemStride,
                                       const int32_t* pivotOrder,
                                       const float* src2, int32_t src2ObjStride, int32_t src2ElemStride,
                                       float* dst, int32_t dstObjStride, int32_t dstElemStride,
                                       int32_t order, int32_t count);
vmkmStatusCode vmkmLUBackSubst_mva_32f_L(const float* src, int32_t srcRowStride, int32_t srcElemStride,
                                         const int32_t* pivotOrder,
                                         const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride,
                                         float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                         int32_t order, int32_t count);
vmkmStatusCode vmkmLUBackSubst_mva_32f_P(const float* const* srcElemPtrs, int32_t srcOffset,
                                         const int32_t* pivotOrder,
                                         const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                         float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                         int32_t order, int32_t count);
vmkmStatusCode vmkmLUBackSubst_mva_64f(const double* src, int32_t srcRowStride, int32_t srcElemStride,
                                       const int32_t* pivotOrder,
                                       const double* src2, int32_t src2ObjStride, int32_t src2ElemStride,
                                       double* dst, int32_t dstObjStride, int32_t dstElemStride,
                                       int32_t order, int32_t count);
vmkmStatusCode vmkmLUBackSubst_mva_64f_L(const double* src, int32_t srcRowStride, int32_t srcElemStride,
                                         const int32_t* pivotOrder,
                                         const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride,
                                         double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                         int32_t order, int32_t count);
vmkmStatusCode vmkmLUBackSubst_mva_64f_P(const double* const* srcElemPtrs, int32_t srcOffset,
                                         const int32_t* pivotOrder,
                                         const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                         double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                         int32_t order, int32_t count);

/* A[k] * dst[k] = src2[k]; pivotOrder has the numbers for each matrix, one after the other */
vmkmStatusCode vmkmLUBackSubst_mava_32f(const float* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                        const int32_t* pivotOrder,
                                        const float* src2, int32_t src2ObjStride, int32_t src2ElemStride,
                                        float* dst, int32_t dstObjStride, int32_t dstElemStride,
                                        int32_t order, int32_t count);
vmkmStatusCode vmkmLUBackSubst_mava_32f_L(const float* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
                                          const int32_t* pivotOrder,
                                          const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride,
                                          float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                          int32_t order, int32_t count);
vmkmStatusCode vmkmLUBackSubst_mava_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                          const int32_t* pivotOrder,
                                          const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                          float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                          int32_t order, int32_t count);
vmkmStatusCode vmkmLUBackSubst_mava_64f(const double* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                        const int32_t* pivotOrder,
                                        const double* src2, int32_t src2ObjStride, int32_t src2ElemStride,
                                        double* dst, int32_t dstObjStride, int32_t dstElemStride,
                                        int32_t order, int32_t count);
vmkmStatusCode vmkmLUBackSubst_mava_64f_L(const double* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
                                          const int32_t* pivotOrder,
                                          const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride,
                                          double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                          int32_t order, int32_t count);
vmkmStatusCode vmkmLUBackSubst_mava_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                          const int32_t* pivotOrder,
                                          const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                          double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                          int32_t order, int32_t count);

/*
 * CholeskyDecomp: symmetric positive definite matrices A = L L^T, with L lower triangular.
 *
 * `dst` receives L below the diagonal and the reciprocals 1 / L(i, i) on it. Of `src` only the lower triangle with the diagonal is read;
 * nothing above the diagonal of `dst` is written. Works in place.
 * Returns the argument statuses, or vmkmErrNotPositiveDefinite when a pivot (what is left of a diagonal element) is 0 or negative.
 * Because of rounding, up to half of the matrices that are only semidefinite pass, and solutions found with them have no meaning. For
 * these matrices, EigenValuesSym returns vmkmErrSingularMatrix.
 */

/* src = L L^T */
vmkmStatusCode vmkmCholeskyDecomp_m_32f(const float* src, int32_t srcRowStride, int32_t srcElemStride,
                                        float* dst, int32_t dstRowStride, int32_t dstElemStride,
                                        int32_t order);
vmkmStatusCode vmkmCholeskyDecomp_m_32f_P(const float* const* srcElemPtrs, int32_t srcOffset,
                                          float* const* dstElemPtrs, int32_t dstOffset,
                                          int32_t order);
vmkmStatusCode vmkmCholeskyDecomp_m_64f(const double* src, int32_t srcRowStride, int32_t srcElemStride,
                                        double* dst, int32_t dstRowStride, int32_t dstElemStride,
                                        int32_t order);
vmkmStatusCode vmkmCholeskyDecomp_m_64f_P(const double* const* srcElemPtrs, int32_t srcOffset,
                                          double* const* dstElemPtrs, int32_t dstOffset,
                                          int32_t order);

/* src[k] = L L^T, for each k */
vmkmStatusCode vmkmCholeskyDecomp_ma_32f(const float* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                         float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                                         int32_t order, int32_t count);
vmkmStatusCode vmkmCholeskyDecomp_ma_32f_L(const float* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
                                           float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                           int32_t order, int32_t count);
vmkmStatusCode vmkmCholeskyDecomp_ma_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                           float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                           int32_t order, int32_t count);
vmkmStatusCode vmkmCholeskyDecomp_ma_64f(const double* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                         double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                                         int32_t order, int32_t count);
vmkmStatusCode vmkmCholeskyDecomp_ma_64f_L(const double* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
                                           double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                           int32_t order, int32_t count);
vmkmStatusCode vmkmCholeskyDecomp_ma_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                           double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                           int32_t order, int32_t count);

/*
 * CholeskyBackSubst: solves A x = b with the result of CholeskyDecomp for A.
 *
 * `src` is that result, `src2` holds b and `dst` receives x. Works in place: `dst` may be `src2`.
 * Returns the argument statuses. Numbers on the way may be up to 65536 times as large as the type can hold.
 */

/* A dst = src2 */
vmkmStatusCode vmkmCholeskyBackSubst_mv_32f(const float* src, int32_t srcRowStride, int32_t srcElemStride,
                                            const float* src2, int32_t src2ElemStride,
                                            float* dst, int32_t dstElemStride,
                                            int32_t order);
vmkmStatusCode vmkmCholeskyBackSubst_mv_32f_P(const float* const* srcElemPtrs, int32_t srcOffset,
                                              const float* const* src2ElemPtrs, int32_t src2Offset,
                                              float* const* dstElemPtrs, int32_t dstOffset,
                                              int32_t order);
vmkmStatusCode vmkmCholeskyBackSubst_mv_64f(const double* src, int32_t srcRowStride, int32_t srcElemStride,
                                            const double* src2, int32_t src2ElemStride,
                                            double* dst, int32_t dstElemStride,
                                            int32_t order);
vmkmStatusCode vmkmCholeskyBackSubst_mv_64f_P(const double* const* srcElemPtrs, int32_t srcOffset,
                                              const double* const* src2ElemPtrs, int32_t src2Offset,
                                              double* const* dstElemPtrs, int32_t dstOffset,
                                              int32_t order);

/* A dst[k] = src2[k] */
vmkmStatusCode vmkmCholeskyBackSubst_mva_32f(const float* src, int32_t srcRowStride, int32_t srcElemStride,
                                             const float* src2, int32_t src2ObjStride, int32_t src2ElemStride,
                                             float* dst, int32_t dstObjStride, int32_t dstElemStride,
                                             int32_t order, int32_t count);
vmkmStatusCode vmkmCholeskyBackSubst_mva_32f_L(const float* src, int32_t srcRowStride, int32_t srcElemStride,
                                               const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride,
                                               float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                               int32_t order, int32_t count);
vmkmStatusCode vmkmCholeskyBackSubst_mva_32f_P(const float* const* srcElemPtrs, int32_t srcOffset,
                                               const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                               float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                               int32_t order, int32_t count);
vmkmStatusCode vmkmCholeskyBackSubst_mva_64f(const double* src, int32_t srcRowStride, int32_t srcElemStride,
                                             const double* src2, int32_t src2ObjStride, int32_t src2ElemStride,
                                             double* dst, int32_t dstObjStride, int32_t dstElemStride,
                                             int32_t order, int32_t count);
vmkmStatusCode vmkmCholeskyBackSubst_mva_64f_L(const double* src, int32_t srcRowStride, int32_t srcElemStride,
                                               const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride,
                                               double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                               int32_t order, int32_t count);
vmkmStatusCode vmkmCholeskyBackSubst_mva_64f_P(const double* const* srcElemPtrs, int32_t srcOffset,
                                               const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                               double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                               int32_t order, int32_t count);

/* A[k] dst[k] = src2[k] */
vmkmStatusCode vmkmCholeskyBackSubst_mava_32f(const float* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                              const float* src2, int32_t src2ObjStride, int32_t src2ElemStride,
                                              float* dst, int32_t dstObjStride, int32_t dstElemStride,
                                              int32_t order, int32_t count);
vmkmStatusCode vmkmCholeskyBackSubst_mava_32f_L(const float* const* srcObjPtrs, int32_t srcOffset,
                                                int32_t srcRowStride, int32_t srcElemStride,
                                                const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride,
                                                float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                                int32_t order, int32_t count);
vmkmStatusCode vmkmCholeskyBackSubst_mava_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                                const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                                float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                                int32_t order, int32_t count);
vmkmStatusCode vmkmCholeskyBackSubst_mava_64f(const double* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                              const double* src2, int32_t src2ObjStride, int32_t src2ElemStride,
                                              double* dst, int32_t dstObjStride, int32_t dstElemStride,
                                              int32_t order, int32_t count);
vmkmStatusCode vmkmCholeskyBackSubst_mava_64f_L(const double* const* srcObjPtrs, int32_t srcOffset,
                                                int32_t srcRowStride, int32_t srcElemStride,
                                                const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride,
                                                double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                                int32_t order, int32_t count);
vmkmStatusCode vmkmCholeskyBackSubst_mava_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                                const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                                double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                                int32_t order, int32_t count);

/*
 * QRDecomp: matrices A = Q R with as many rows as columns or more, by Householder reflections; Q is orthogonal, R upper triangular.
 *
 * `dst` receives R on and above the diagonal. Q = H_0 H_1 ... with H_j = I - 2 v v^T / (v^T v): v is 0 above row j and 1 in row j; what is
 * below stands in column j of `dst`. The last column of a square matrix has no reflection. Works in place.
 * `scratch` is room for `height` elements.
 * Returns the argument statuses, vmkmErrShapeMismatch when `width` exceeds `height`, or vmkmErrZeroDivisor when a column depends on those
 * before it: the squares of what is left of it add up to less than 2^-23 (32f) or 2^-52 (64f), with small columns judged as by LUDecomp.
 * The last column of a square matrix may.
 */

/* src = Q R */
vmkmStatusCode vmkmQRDecomp_m_32f(const float* src, int32_t srcRowStride, int32_t srcElemStride,
                                  float* scratch,
                                  float* dst, int32_t dstRowStride, int32_t dstElemStride,
                                  int32_t width, int32_t height);
vmkmStatusCode vmkmQRDecomp_m_32f_P(const float* const* srcElemPtrs, int32_t srcOffset,
                                    float* scratch,
                                    float* const* dstElemPtrs, int32_t dstOffset,
                                    int32_t width, int32_t height);
vmkmStatusCode vmkmQRDecomp_m_64f(const double* src, int32_t srcRowStride, int32_t srcElemStride,
                                  double* scratch,
                                  double* dst, int32_t dstRowStride, int32_t dstElemStride,
                                  int32_t width, int32_t height);
vmkmStatusCode vmkmQRDecomp_m_64f_P(const double* const* srcElemPtrs, int32_t srcOffset,
                                    double* scratch,
                                    double* const* dstElemPtrs, int32_t dstOffset,
                                    int32_t width, int32_t height);

/* src[k] = Q R, for each k */
vmkmStatusCode vmkmQRDecomp_ma_32f(const float* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                   float* scratch,
                                   float* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                                   int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmQRDecomp_ma_32f_L(const float* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
                                     float* scratch,
                                     float* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                     int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmQRDecomp_ma_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                     float* scratch,
                                     float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                     int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmQRDecomp_ma_64f(const double* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                   double* scratch,
                                   double* dst, int32_t dstObjStride, int32_t dstRowStride, int32_t dstElemStride,
                                   int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmQRDecomp_ma_64f_L(const double* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
                                     double* scratch,
                                     double* const* dstObjPtrs, int32_t dstOffset, int32_t dstRowStride, int32_t dstElemStride,
                                     int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmQRDecomp_ma_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                     double* scratch,
                                     double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                     int32_t width, int32_t height, int32_t count);

/*
 * QRBackSubst: solves A x = b with the result of QRDecomp for A; if A has more rows than columns, x minimises |A x - b|.
 *
 * `src` is that result, with its `width` and `height`; `src2` holds b, of `height` elements, and `dst` receives x, of `width` elements.
 * Works in place: `dst` may be `src2`. `scratch` is room for `height` elements. After `_mv` with more rows than columns, those from `width`
 * on hold what x leaves of b, in other coordinates: their length is |A x - b|.
 * Returns the argument statuses, or vmkmErrShapeMismatch when `width` exceeds `height`. A zero on the diagonal of R is not reported: it
 * makes elements of x infinite or NaN. Numbers on the way may be up to 65536 times as large as the type can hold.
 */

/* A dst = src2 */
vmkmStatusCode vmkmQRBackSubst_mv_32f(const float* src, int32_t srcRowStride, int32_t srcElemStride,
                                      float* scratch,
                                      const float* src2, int32_t src2ElemStride,
                                      float* dst, int32_t dstElemStride,
                                      int32_t width, int32_t height);
vmkmStatusCode vmkmQRBackSubst_mv_32f_P(const float* const* srcElemPtrs, int32_t srcOffset,
                                        float* scratch,
                                        const float* const* src2ElemPtrs, int32_t src2Offset,
                                        float* const* dstElemPtrs, int32_t dstOffset,
                                        int32_t width, int32_t height);
vmkmStatusCode vmkmQRBackSubst_mv_64f(const double* src, int32_t srcRowStride, int32_t srcElemStride,
                                      double* scratch,
                                      const double* src2, int32_t src2ElemStride,
                                      double* dst, int32_t dstElemStride,
                                      int32_t width, int32_t height);
vmkmStatusCode vmkmQRBackSubst_mv_64f_P(const double* const* srcElemPtrs, int32_t srcOffset,
                                        double* scratch,
                                        const double* const* src2ElemPtrs, int32_t src2Offset,
                                        double* const* dstElemPtrs, int32_t dstOffset,
                                        int32_t width, int32_t height);

/* A dst[k] = src2[k] */
vmkmStatusCode vmkmQRBackSubst_mva_32f(const float* src, int32_t srcRowStride, int32_t srcElemStride,
                                       float* scratch,
                                       const float* src2, int32_t src2ObjStride, int32_t src2ElemStride,
                                       float* dst, int32_t dstObjStride, int32_t dstElemStride,
                                       int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmQRBackSubst_mva_32f_L(const float* src, int32_t srcRowStride, int32_t srcElemStride,
                                         float* scratch,
                                         const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride,
                                         float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                         int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmQRBackSubst_mva_32f_P(const float* const* srcElemPtrs, int32_t srcOffset,
                                         float* scratch,
                                         const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                         float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                         int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmQRBackSubst_mva_64f(const double* src, int32_t srcRowStride, int32_t srcElemStride,
                                       double* scratch,
                                       const double* src2, int32_t src2ObjStride, int32_t src2ElemStride,
                                       double* dst, int32_t dstObjStride, int32_t dstElemStride,
                                       int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmQRBackSubst_mva_64f_L(const double* src, int32_t srcRowStride, int32_t srcElemStride,
                                         double* scratch,
                                         const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride,
                                         double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                         int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmQRBackSubst_mva_64f_P(const double* const* srcElemPtrs, int32_t srcOffset,
                                         double* scratch,
                                         const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                         double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                         int32_t width, int32_t height, int32_t count);

/* A[k] dst[k] = src2[k] */
vmkmStatusCode vmkmQRBackSubst_mava_32f(const float* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                        float* scratch,
                                        const float* src2, int32_t src2ObjStride, int32_t src2ElemStride,
                                        float* dst, int32_t dstObjStride, int32_t dstElemStride,
                                        int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmQRBackSubst_mava_32f_L(const float* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
                                          float* scratch,
                                          const float* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride,
                                          float* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                          int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmQRBackSubst_mava_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                          float* scratch,
                                          const float* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                          float* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                          int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmQRBackSubst_mava_64f(const double* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                        double* scratch,
                                        const double* src2, int32_t src2ObjStride, int32_t src2ElemStride,
                                        double* dst, int32_t dstObjStride, int32_t dstElemStride,
                                        int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmQRBackSubst_mava_64f_L(const double* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
                                          double* scratch,
                                          const double* const* src2ObjPtrs, int32_t src2Offset, int32_t src2ElemStride,
                                          double* const* dstObjPtrs, int32_t dstOffset, int32_t dstElemStride,
                                          int32_t width, int32_t height, int32_t count);
vmkmStatusCode vmkmQRBackSubst_mava_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                          double* scratch,
                                          const double* const* src2ElemPtrs, int32_t src2Offset, int32_t src2ObjStride,
                                          double* const* dstElemPtrs, int32_t dstOffset, int32_t dstObjStride,
                                          int32_t width, int32_t height, int32_t count);

/*
 * EigenValuesSym, EigenValuesVectorsSym: the eigenvalues of symmetric matrices, alone or with their eigenvectors.
 *
 * `values` receives `order` numbers for each matrix, without gaps, in every description: in descending order, except for order 2, where
 * the one of larger magnitude comes first, or the positive one if their magnitudes are the same but for rounding. Column j of `vectors`
 * is the eigenvector of length 1 that belongs to value j. `scratch` is room for order * order elements.
 * The sources must be symmetric: this is not checked. No operand may overlap another.
 *
 * Returns the argument statuses and, for orders above 1:
 *   vmkmErrSingularMatrix   An eigenvalue is 0, to within order * epsilon of the largest; of a regular matrix, too, if its rows
 *                           have units far apart. The results are complete; a later matrix may have failed.
 *   vmkmErrNoConvergence    The matrix holds a NaN or an infinity, or takes too long. All its results are NaN.
 */

/* The eigenvalues of src */
vmkmStatusCode vmkmEigenValuesSym_m_32f(const float* src, int32_t srcRowStride, int32_t srcElemStride,
                                        float* scratch, float* values, int32_t order);
vmkmStatusCode vmkmEigenValuesSym_m_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, float* scratch, float* values, int32_t order);
vmkmStatusCode vmkmEigenValuesSym_m_64f(const double* src, int32_t srcRowStride, int32_t srcElemStride,
                                        double* scratch, double* values, int32_t order);
vmkmStatusCode vmkmEigenValuesSym_m_64f_P(const double* const* srcElemPtrs, int32_t srcOffset,
                                          double* scratch, double* values, int32_t order);

/* The eigenvalues of src[k] */
vmkmStatusCode vmkmEigenValuesSym_ma_32f(const float* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                         float* scratch, float* values, int32_t order, int32_t count);
vmkmStatusCode vmkmEigenValuesSym_ma_32f_L(const float* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
                                           float* scratch, float* values, int32_t order, int32_t count);
vmkmStatusCode vmkmEigenValuesSym_ma_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                           float* scratch, float* values, int32_t order, int32_t count);
vmkmStatusCode vmkmEigenValuesSym_ma_64f(const double* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                         double* scratch, double* values, int32_t order, int32_t count);
vmkmStatusCode vmkmEigenValuesSym_ma_64f_L(const double* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
                                           double* scratch, double* values, int32_t order, int32_t count);
vmkmStatusCode vmkmEigenValuesSym_ma_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                           double* scratch, double* values, int32_t order, int32_t count);

/* The eigenvalues of src, and vectors with src * vectors = vectors * diag(values) */
vmkmStatusCode vmkmEigenValuesVectorsSym_m_32f(const float* src, int32_t srcRowStride, int32_t srcElemStride,
                                               float* scratch,
                                               float* vectors, int32_t vectorsRowStride, int32_t vectorsElemStride,
                                               float* values, int32_t order);
vmkmStatusCode vmkmEigenValuesVectorsSym_m_32f_P(const float* const* srcElemPtrs, int32_t srcOffset,
                                                 float* scratch,
                                                 float* const* vectorsElemPtrs, int32_t vectorsOffset,
                                                 float* values, int32_t order);
vmkmStatusCode vmkmEigenValuesVectorsSym_m_64f(const double* src, int32_t srcRowStride, int32_t srcElemStride,
                                               double* scratch,
                                               double* vectors, int32_t vectorsRowStride, int32_t vectorsElemStride,
                                               double* values, int32_t order);
vmkmStatusCode vmkmEigenValuesVectorsSym_m_64f_P(const double* const* srcElemPtrs, int32_t srcOffset,
                                                 double* scratch,
                                                 double* const* vectorsElemPtrs, int32_t vectorsOffset,
                                                 double* values, int32_t order);

/* The eigenvalues of src[k], and vectors[k] with src[k] * vectors[k] = vectors[k] * diag(values[k]) */
vmkmStatusCode vmkmEigenValuesVectorsSym_ma_32f(
    const float* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
    float* scratch,
    float* vectors, int32_t vectorsObjStride, int32_t vectorsRowStride, int32_t vectorsElemStride,
    float* values, int32_t order, int32_t count);
vmkmStatusCode vmkmEigenValuesVectorsSym_ma_32f_L(
    const float* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
    float* scratch,
    float* const* vectorsObjPtrs, int32_t vectorsOffset, int32_t vectorsRowStride, int32_t vectorsElemStride,
    float* values, int32_t order, int32_t count);
vmkmStatusCode vmkmEigenValuesVectorsSym_ma_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                                  float* scratch,
                                                  float* const* vectorsElemPtrs, int32_t vectorsOffset, int32_t vectorsObjStride,
                                                  float* values, int32_t order, int32_t count);
vmkmStatusCode vmkmEigenValuesVectorsSym_ma_64f(
    const double* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
    double* scratch,
    double* vectors, int32_t vectorsObjStride, int32_t vectorsRowStride, int32_t vectorsElemStride,
    double* values, int32_t order, int32_t count);
vmkmStatusCode vmkmEigenValuesVectorsSym_ma_64f_L(
    const double* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
    double* scratch,
    double* const* vectorsObjPtrs, int32_t vectorsOffset, int32_t vectorsRowStride, int32_t vectorsElemStride,
    double* values, int32_t order, int32_t count);
vmkmStatusCode vmkmEigenValuesVectorsSym_ma_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                                  double* scratch,
                                                  double* const* vectorsElemPtrs, int32_t vectorsOffset, int32_t vectorsObjStride,
                                                  double* values, int32_t order, int32_t count);

/*
 * Eigenvalues of general square matrices, and their eigenvectors.
 *
 * The eigenvalues of object k stand at realParts[k * order] and imagParts[k * order] and behind, without gaps and unsorted, in every
 * description. Complex ones come in pairs, the one with the positive imaginary part first. A matrix of order 1 is its own eigenvalue,
 * whatever it is; no other result is -0.
 *
 * `scratch` has the size that a GetBufSize function gives for `order`.
 * The source is read before anything is written: `rightVectors` or `leftVectors` may be `src`.
 *
 * Returns the argument statuses, or vmkmErrNoConvergence when a matrix of order 3 or more holds a NaN or an infinity, or takes too long:
 * nothing is written for it.
 */

/*
 * The size of `scratch` in bytes, for eigenvalues alone and for eigenvalues with vectors.
 * Returns vmkmErrNullPointer, or vmkmErrSizeNotPositive for an order that is below 1 or so large that the size does not fit.
 */
vmkmStatusCode vmkmEigenValuesGetBufSize_32f(int32_t order, int32_t* scratchSize);
vmkmStatusCode vmkmEigenValuesGetBufSize_64f(int32_t order, int32_t* scratchSize);
vmkmStatusCode vmkmEigenValuesVectorsGetBufSize_32f(int32_t order, int32_t* scratchSize);
vmkmStatusCode vmkmEigenValuesVectorsGetBufSize_64f(int32_t order, int32_t* scratchSize);

/*
 * EigenValues: the eigenvalues alone.
 */

/* The eigenvalues of src */
vmkmStatusCode vmkmEigenValues_m_32f(const float* src, int32_t srcRowStride, int32_t srcElemStride,
                                     float* realParts, float* imagParts, int32_t order, float* scratch);
vmkmStatusCode vmkmEigenValues_m_32f_P(const float* const* srcElemPtrs, int32_t srcOffset,
                                       float* realParts, float* imagParts, int32_t order, float* scratch);
vmkmStatusCode vmkmEigenValues_m_64f(const double* src, int32_t srcRowStride, int32_t srcElemStride,
                                     double* realParts, double* imagParts, int32_t order, double* scratch);
vmkmStatusCode vmkmEigenValues_m_64f_P(const double* const* srcElemPtrs, int32_t srcOffset,
                                       double* realParts, double* imagParts, int32_t order, double* scratch);

/* The eigenvalues of src[k] */
vmkmStatusCode vmkmEigenValues_ma_32f(const float* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                      float* realParts, float* imagParts, int32_t order, int32_t count, float* scratch);
vmkmStatusCode vmkmEigenValues_ma_32f_L(const float* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
                                        float* realParts, float* imagParts, int32_t order, int32_t count, float* scratch);
vmkmStatusCode vmkmEigenValues_ma_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                        float* realParts, float* imagParts, int32_t order, int32_t count, float* scratch);
vmkmStatusCode vmkmEigenValues_ma_64f(const double* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                      double* realParts, double* imagParts, int32_t order, int32_t count, double* scratch);
vmkmStatusCode vmkmEigenValues_ma_64f_L(const double* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride, int32_t srcElemStride,
                                        double* realParts, double* imagParts, int32_t order, int32_t count, double* scratch);
vmkmStatusCode vmkmEigenValues_ma_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                        double* realParts, double* imagParts, int32_t order, int32_t count, double* scratch);

/*
 * EigenValuesVectors: the eigenvalues, and for each the eigenvectors of the matrix and of its transpose.
 *
 * What most programs call eigenvectors are `leftVectors`. Column j belongs to the eigenvalue in position j:
 *   leftVectors: src * y = lambda * y        rightVectors: transpose(src) * x = lambda * x
 * For a complex pair in positions j and j + 1, column j holds the real part u and column j + 1 the imaginary part w:
 *   position j: y = u - i w, x = u + i w     position j + 1: y = u + i w, x = u - i w
 * Every vector has the length 1, and the largest element of a complex one is real.
 */

/* The eigenvalues and both sets of eigenvectors of src */
vmkmStatusCode vmkmEigenValuesVectors_m_32f(const float* src, int32_t srcRowStride, int32_t srcElemStride,
                                            float* rightVectors, int32_t rightVectorsRowStride, int32_t rightVectorsElemStride,
                                            float* leftVectors, int32_t leftVectorsRowStride, int32_t leftVectorsElemStride,
                                            float* realParts, float* imagParts, int32_t order, float* scratch);
vmkmStatusCode vmkmEigenValuesVectors_m_32f_P(const float* const* srcElemPtrs, int32_t srcOffset,
                                              float* const* rightVectorsElemPtrs, int32_t rightVectorsOffset,
                                              float* const* leftVectorsElemPtrs, int32_t leftVectorsOffset,
                                              float* realParts, float* imagParts, int32_t order, float* scratch);
vmkmStatusCode vmkmEigenValuesVectors_m_64f(const double* src, int32_t srcRowStride, int32_t srcElemStride,
                                            double* rightVectors, int32_t rightVectorsRowStride, int32_t rightVectorsElemStride,
                                            double* leftVectors, int32_t leftVectorsRowStride, int32_t leftVectorsElemStride,
                                            double* realParts, double* imagParts, int32_t order, double* scratch);
vmkmStatusCode vmkmEigenValuesVectors_m_64f_P(const double* const* srcElemPtrs, int32_t srcOffset,
                                              double* const* rightVectorsElemPtrs, int32_t rightVectorsOffset,
                                              double* const* leftVectorsElemPtrs, int32_t leftVectorsOffset,
                                              double* realParts, double* imagParts, int32_t order, double* scratch);

/* The eigenvalues and both sets of eigenvectors of src[k] */
vmkmStatusCode vmkmEigenValuesVectors_ma_32f(const float* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                             float* rightVectors, int32_t rightVectorsObjStride,
                                             int32_t rightVectorsRowStride, int32_t rightVectorsElemStride,
                                             float* leftVectors, int32_t leftVectorsObjStride,
                                             int32_t leftVectorsRowStride, int32_t leftVectorsElemStride,
                                             float* realParts, float* imagParts, int32_t order, int32_t count, float* scratch);
vmkmStatusCode vmkmEigenValuesVectors_ma_32f_L(const float* const* srcObjPtrs, int32_t srcOffset,
                                               int32_t srcRowStride, int32_t srcElemStride,
                                               float* const* rightVectorsObjPtrs, int32_t rightVectorsOffset,
                                               int32_t rightVectorsRowStride, int32_t rightVectorsElemStride,
                                               float* const* leftVectorsObjPtrs, int32_t leftVectorsOffset,
                                               int32_t leftVectorsRowStride, int32_t leftVectorsElemStride,
                                               float* realParts, float* imagParts, int32_t order, int32_t count, float* scratch);
vmkmStatusCode vmkmEigenValuesVectors_ma_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                               float* const* rightVectorsElemPtrs, int32_t rightVectorsOffset,
                                               int32_t rightVectorsObjStride,
                                               float* const* leftVectorsElemPtrs, int32_t leftVectorsOffset,
                                               int32_t leftVectorsObjStride,
                                               float* realParts, float* imagParts, int32_t order, int32_t count, float* scratch);
vmkmStatusCode vmkmEigenValuesVectors_ma_64f(const double* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                             double* rightVectors, int32_t rightVectorsObjStride,
                                             int32_t rightVectorsRowStride, int32_t rightVectorsElemStride,
                                             double* leftVectors, int32_t leftVectorsObjStride,
                                             int32_t leftVectorsRowStride, int32_t leftVectorsElemStride,
                                             double* realParts, double* imagParts, int32_t order, int32_t count, double* scratch);
vmkmStatusCode vmkmEigenValuesVectors_ma_64f_L(const double* const* srcObjPtrs, int32_t srcOffset,
                                               int32_t srcRowStride, int32_t srcElemStride,
                                               double* const* rightVectorsObjPtrs, int32_t rightVectorsOffset,
                                               int32_t rightVectorsRowStride, int32_t rightVectorsElemStride,
                                               double* const* leftVectorsObjPtrs, int32_t leftVectorsOffset,
                                               int32_t leftVectorsRowStride, int32_t leftVectorsElemStride,
                                               double* realParts, double* imagParts, int32_t order, int32_t count, double* scratch);
vmkmStatusCode vmkmEigenValuesVectors_ma_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                               double* const* rightVectorsElemPtrs, int32_t rightVectorsOffset,
                                               int32_t rightVectorsObjStride,
                                               double* const* leftVectorsElemPtrs, int32_t leftVectorsOffset,
                                               int32_t leftVectorsObjStride,
                                               double* realParts, double* imagParts, int32_t order, int32_t count, double* scratch);

/*
 * EigenValuesVectorsLeft, EigenValuesVectorsRight: the eigenvalues, and one set of eigenvectors.
 *
 * `vectors` is what EigenValuesVectors writes to leftVectors or rightVectors.
 */

/* src * y = lambda * y */
vmkmStatusCode vmkmEigenValuesVectorsLeft_m_32f(const float* src, int32_t srcRowStride, int32_t srcElemStride,
                                                float* vectors, int32_t vectorsRowStride, int32_t vectorsElemStride,
                                                float* realParts, float* imagParts, int32_t order, float* scratch);
vmkmStatusCode vmkmEigenValuesVectorsLeft_m_32f_P(const float* const* srcElemPtrs, int32_t srcOffset,
                                                  float* const* vectorsElemPtrs, int32_t vectorsOffset,
                                                  float* realParts, float* imagParts, int32_t order, float* scratch);
vmkmStatusCode vmkmEigenValuesVectorsLeft_m_64f(const double* src, int32_t srcRowStride, int32_t srcElemStride,
                                                double* vectors, int32_t vectorsRowStride, int32_t vectorsElemStride,
                                                double* realParts, double* imagParts, int32_t order, double* scratch);
vmkmStatusCode vmkmEigenValuesVectorsLeft_m_64f_P(const double* const* srcElemPtrs, int32_t srcOffset,
                                                  double* const* vectorsElemPtrs, int32_t vectorsOffset,
                                                  double* realParts, double* imagParts, int32_t order, double* scratch);

/* src[k] * y = lambda * y */
vmkmStatusCode vmkmEigenValuesVectorsLeft_ma_32f(const float* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                                 float* vectors, int32_t vectorsObjStride, int32_t vectorsRowStride,
                                                 int32_t vectorsElemStride,
                                                 float* realParts, float* imagParts, int32_t order, int32_t count, float* scratch);
vmkmStatusCode vmkmEigenValuesVectorsLeft_ma_32f_L(const float* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride,
                                                   int32_t srcElemStride,
                                                   float* const* vectorsObjPtrs, int32_t vectorsOffset, int32_t vectorsRowStride,
                                                   int32_t vectorsElemStride,
                                                   float* realParts, float* imagParts, int32_t order, int32_t count, float* scratch);
vmkmStatusCode vmkmEigenValuesVectorsLeft_ma_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                                   float* const* vectorsElemPtrs, int32_t vectorsOffset, int32_t vectorsObjStride,
                                                   float* realParts, float* imagParts, int32_t order, int32_t count, float* scratch);
vmkmStatusCode vmkmEigenValuesVectorsLeft_ma_64f(const double* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                                 double* vectors, int32_t vectorsObjStride, int32_t vectorsRowStride,
                                                 int32_t vectorsElemStride,
                                                 double* realParts, double* imagParts, int32_t order, int32_t count, double* scratch);
vmkmStatusCode vmkmEigenValuesVectorsLeft_ma_64f_L(const double* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride,
                                                   int32_t srcElemStride,
                                                   double* const* vectorsObjPtrs, int32_t vectorsOffset, int32_t vectorsRowStride,
                                                   int32_t vectorsElemStride,
                                                   double* realParts, double* imagParts, int32_t order, int32_t count, double* scratch);
vmkmStatusCode vmkmEigenValuesVectorsLeft_ma_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                                   double* const* vectorsElemPtrs, int32_t vectorsOffset, int32_t vectorsObjStride,
                                                   double* realParts, double* imagParts, int32_t order, int32_t count, double* scratch);

/* transpose(src) * x = lambda * x */
vmkmStatusCode vmkmEigenValuesVectorsRight_m_32f(const float* src, int32_t srcRowStride, int32_t srcElemStride,
                                                 float* vectors, int32_t vectorsRowStride, int32_t vectorsElemStride,
                                                 float* realParts, float* imagParts, int32_t order, float* scratch);
vmkmStatusCode vmkmEigenValuesVectorsRight_m_32f_P(const float* const* srcElemPtrs, int32_t srcOffset,
                                                   float* const* vectorsElemPtrs, int32_t vectorsOffset,
                                                   float* realParts, float* imagParts, int32_t order, float* scratch);
vmkmStatusCode vmkmEigenValuesVectorsRight_m_64f(const double* src, int32_t srcRowStride, int32_t srcElemStride,
                                                 double* vectors, int32_t vectorsRowStride, int32_t vectorsElemStride,
                                                 double* realParts, double* imagParts, int32_t order, double* scratch);
vmkmStatusCode vmkmEigenValuesVectorsRight_m_64f_P(const double* const* srcElemPtrs, int32_t srcOffset,
                                                   double* const* vectorsElemPtrs, int32_t vectorsOffset,
                                                   double* realParts, double* imagParts, int32_t order, double* scratch);

/* transpose(src[k]) * x = lambda * x */
vmkmStatusCode vmkmEigenValuesVectorsRight_ma_32f(const float* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                                  float* vectors, int32_t vectorsObjStride, int32_t vectorsRowStride,
                                                  int32_t vectorsElemStride,
                                                  float* realParts, float* imagParts, int32_t order, int32_t count, float* scratch);
vmkmStatusCode vmkmEigenValuesVectorsRight_ma_32f_L(const float* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride,
                                                    int32_t srcElemStride,
                                                    float* const* vectorsObjPtrs, int32_t vectorsOffset, int32_t vectorsRowStride,
                                                    int32_t vectorsElemStride,
                                                    float* realParts, float* imagParts, int32_t order, int32_t count, float* scratch);
vmkmStatusCode vmkmEigenValuesVectorsRight_ma_32f_P(const float* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                                    float* const* vectorsElemPtrs, int32_t vectorsOffset, int32_t vectorsObjStride,
                                                    float* realParts, float* imagParts, int32_t order, int32_t count, float* scratch);
vmkmStatusCode vmkmEigenValuesVectorsRight_ma_64f(const double* src, int32_t srcObjStride, int32_t srcRowStride, int32_t srcElemStride,
                                                  double* vectors, int32_t vectorsObjStride, int32_t vectorsRowStride,
                                                  int32_t vectorsElemStride,
                                                  double* realParts, double* imagParts, int32_t order, int32_t count, double* scratch);
vmkmStatusCode vmkmEigenValuesVectorsRight_ma_64f_L(const double* const* srcObjPtrs, int32_t srcOffset, int32_t srcRowStride,
                                                    int32_t srcElemStride,
                                                    double* const* vectorsObjPtrs, int32_t vectorsOffset, int32_t vectorsRowStride,
                                                    int32_t vectorsElemStride,
                                                    double* realParts, double* imagParts, int32_t order, int32_t count, double* scratch);
vmkmStatusCode vmkmEigenValuesVectorsRight_ma_64f_P(const double* const* srcElemPtrs, int32_t srcOffset, int32_t srcObjStride,
                                                    double* const* vectorsElemPtrs, int32_t vectorsOffset, int32_t vectorsObjStride,
                                                    double* realParts, double* imagParts, int32_t order, int32_t count, double* scratch);

/*
 * Fixed sizes: the vectors and 4x4 matrices of three-dimensional graphics, one at a time and in 32f.
 *
 * v2, v3 and v4 are vectors of 2, 3 and 4 adjacent elements, m4 is a 4x4 matrix of 16 adjacent elements, row by row. Only arrays of
 * vectors (v2a, v3a, v4a) have a stride, from one vector to the next, which may be anything; a `count` below 1 is an empty array.
 *
 * Vectors are rows, and a matrix transforms them from the right: v * M. So a translation stands in row 3, and src1 * src2 is src1 first.
 *
 * Nothing is checked: pointers must not be null. Returns vmkmOk, unless the comment of a function says otherwise. Division by zero and
 * overflow give infinities and NaNs.
 * All sources are read before `dst` is written, so that it may be or overlap any of them. An array can be transformed in place, with the
 * same stride, if that has room for a result. Results of an array may overlap: with a stride of 8, the next point overwrites z.
 * A function that computes a matrix from numbers alone takes `dst` first.
 */

/* dst = src1 + src2 */
vmkmStatusCode vmkmAdd_v2_32f(const float* src1, const float* src2, float* dst);
vmkmStatusCode vmkmAdd_v3_32f(const float* src1, const float* src2, float* dst);
vmkmStatusCode vmkmAdd_v4_32f(const float* src1, const float* src2, float* dst);

/* dst = src1 - src2 */
vmkmStatusCode vmkmSub_v2_32f(const float* src1, const float* src2, float* dst);
vmkmStatusCode vmkmSub_v3_32f(const float* src1, const float* src2, float* dst);
vmkmStatusCode vmkmSub_v4_32f(const float* src1, const float* src2, float* dst);

/* dst = src * scalar */
vmkmStatusCode vmkmMulC_v2_32f(const float* src, float scalar, float* dst);
vmkmStatusCode vmkmMulC_v3_32f(const float* src, float scalar, float* dst);
vmkmStatusCode vmkmMulC_v4_32f(const float* src, float scalar, float* dst);

/* The smaller of each two elements; that of src2 if they are equal or one is a NaN. */
vmkmStatusCode vmkmMin_v2_32f(const float* src1, const float* src2, float* dst);
vmkmStatusCode vmkmMin_v3_32f(const float* src1, const float* src2, float* dst);
vmkmStatusCode vmkmMin_v4_32f(const float* src1, const float* src2, float* dst);

/* The larger of each two elements; that of src2 if they are equal or one is a NaN. */
vmkmStatusCode vmkmMax_v2_32f(const float* src1, const float* src2, float* dst);
vmkmStatusCode vmkmMax_v3_32f(const float* src1, const float* src2, float* dst);
vmkmStatusCode vmkmMax_v4_32f(const float* src1, const float* src2, float* dst);

/* dst[0] = src1 * src2 */
vmkmStatusCode vmkmDotProduct_v2_32f(const float* src1, const float* src2, float* dst);
vmkmStatusCode vmkmDotProduct_v3_32f(const float* src1, const float* src2, float* dst);
vmkmStatusCode vmkmDotProduct_v4_32f(const float* src1, const float* src2, float* dst);

/*
 * v2: one number, the third element of the cross product of (src1, 0) and (src2, 0).
 * v3: dst = src1 x src2.
 * v4: the vector at right angles to all three; its dot product with v is the determinant of the rows v, src1, src2, src3.
 */
vmkmStatusCode vmkmCrossProduct_v2_32f(const float* src1, const float* src2, float* dst);
vmkmStatusCode vmkmCrossProduct_v3_32f(const float* src1, const float* src2, float* dst);
vmkmStatusCode vmkmCrossProduct_v4_32f(const float* src1, const float* src2, const float* src3, float* dst);

/* dst[0] = |src|^2 */
vmkmStatusCode vmkmLenSqr_v2_32f(const float* src, float* dst);
vmkmStatusCode vmkmLenSqr_v3_32f(const float* src, float* dst);
vmkmStatusCode vmkmLenSqr_v4_32f(const float* src, float* dst);

/* dst[0] = |src| */
vmkmStatusCode vmkmLen_v2_32f(const float* src, float* dst);
vmkmStatusCode vmkmLen_v3_32f(const float* src, float* dst);
vmkmStatusCode vmkmLen_v4_32f(const float* src, float* dst);

/* dst = src / |src|, for lengths from 1e-18 to 1e18 */
vmkmStatusCode vmkmNormalize_v2_32f(const float* src, float* dst);
vmkmStatusCode vmkmNormalize_v3_32f(const float* src, float* dst);
vmkmStatusCode vmkmNormalize_v4_32f(const float* src, float* dst);

/* dst = src1 + (src2 - src1) * weight. No weight or parameter of an interpolation is limited to 0..1. */
vmkmStatusCode vmkmInterpolationLinear_v2_32f(const float* src1, const float* src2, float weight, float* dst);
vmkmStatusCode vmkmInterpolationLinear_v3_32f(const float* src1, const float* src2, float weight, float* dst);
vmkmStatusCode vmkmInterpolationLinear_v4_32f(const float* src1, const float* src2, float weight, float* dst);

/* The cubic curve from src1 with tangent src2, where `param` is 0, to src3 with tangent src4, where it is 1. */
vmkmStatusCode vmkmHermite_v2_32f(const float* src1, const float* src2, const float* src3, const float* src4, float param, float* dst);
vmkmStatusCode vmkmHermite_v3_32f(const float* src1, const float* src2, const float* src3, const float* src4, float param, float* dst);
vmkmStatusCode vmkmHermite_v4_32f(const float* src1, const float* src2, const float* src3, const float* src4, float param, float* dst);

/* The smooth curve through four points, between src2, where `param` is 0, and src3, where it is 1. */
vmkmStatusCode vmkmInterpolationCatmullRom_v2_32f(const float* src1, const float* src2, const float* src3, const float* src4, float param,
                                                  float* dst);
vmkmStatusCode vmkmInterpolationCatmullRom_v3_32f(const float* src1, const float* src2, const float* src3, const float* src4, float param,
                                                  float* dst);
vmkmStatusCode vmkmInterpolationCatmullRom_v4_32f(const float* src1, const float* src2, const float* src3, const float* src4, float param,
                                                  float* dst);

/* dst = src1 + (src2 - src1) * weight2 + (src3 - src1) * weight3 */
vmkmStatusCode vmkmBaryCentric_v2_32f(const float* src1, const float* src2, float weight2, const float* src3, float weight3, float* dst);
vmkmStatusCode vmkmBaryCentric_v3_32f(const float* src1, const float* src2, float weight2, const float* src3, float weight3, float* dst);
vmkmStatusCode vmkmBaryCentric_v4_32f(const float* src1, const float* src2, float weight2, const float* src3, float weight3, float* dst);

/* dst = identity */
vmkmStatusCode vmkmIdentity_m4_32f(float* dst);
/* dst[0] = 1 if src is the identity, else 0 */
vmkmStatusCode vmkmIsIdentity_m4_32f(const float* src, int32_t* dst);
/* dst = transpose(src) */
vmkmStatusCode vmkmTranspose_m4_32f(const float* src, float* dst);
/* dst = transpose(src1 * src2). The product itself is vmkmMul_mm4x4_32f. */
vmkmStatusCode vmkmMulTranspose_m4_32f(const float* src1, const float* src2, float* dst);
/* dst[0] = determinant of src */
vmkmStatusCode vmkmDet_m4_32f(const float* src, float* dst);
/*
 * dst = inverse of src, det[0] = its determinant; `det` may be null.
 * Returns vmkmErrSingularMatrix if the determinant is nearer to 0 than 2^-119, or nothing but rounding error: unlike with vmkmInvert_m_32f,
 * small elements can make a matrix singular. Then `dst` is left as it is and det[0] becomes 0.
 */
vmkmStatusCode vmkmInvert_m4_32f(const float* src, float* det, float* dst);

/* Matrices that scale and move. */
vmkmStatusCode vmkmScaling_m4_32f(float* dst, float scaleX, float scaleY, float scaleZ);
vmkmStatusCode vmkmTranslation_m4_32f(float* dst, float shiftX, float shiftY, float shiftZ);

/* Matrices that rotate, angles in radians. A positive angle about z turns x towards y, about x y towards z, about y z towards x. */
vmkmStatusCode vmkmRotationX_m4_32f(float* dst, float angle);
vmkmStatusCode vmkmRotationY_m4_32f(float* dst, float angle);
vmkmStatusCode vmkmRotationZ_m4_32f(float* dst, float angle);
/* About the axis `src`, of a length from 1e-18 to 1e18. */
vmkmStatusCode vmkmRotationAxis_v3m4_32f(const float* src, float angle, float* dst);
/* By `roll` about z, then by `pitch` about x, then by `yaw` about y. */
vmkmStatusCode vmkmRotationYawPitchRoll_m4_32f(float* dst, float yaw, float pitch, float roll);

/*
 * What a camera at `eye` sees that looks at `target`, with `up` towards the top of the picture: eye becomes the origin, up y.
 * It looks along z in a left-handed system (LH), along -z in a right-handed one (RH).
 * Keep `up` well away from the line of sight: near it, the directions of x and y lose digits; along it, they are NaNs or arbitrary, and
 * the matrix may be no rotation. Take another `up` there.
 */
vmkmStatusCode vmkmLookAtLH_m4_32f(const float* eye, const float* target, const float* up, float* dst);
vmkmStatusCode vmkmLookAtRH_m4_32f(const float* eye, const float* target, const float* up, float* dst);

/*
 * Projections: what is in view comes to -1..1 in x and y, and to 0 (at distance zNear) to 1 (at zFar) in z.
 * Perspective ones need the division that AffineTransformCoord does. Their width, height and edges are measured at zNear;
 * fovY is the angle from the lower to the upper edge, in radians, and `aspect` is width / height.
 */
vmkmStatusCode vmkmOrthoLH_m4_32f(float* dst, float viewWidth, float viewHeight, float zNear, float zFar);
vmkmStatusCode vmkmOrthoRH_m4_32f(float* dst, float viewWidth, float viewHeight, float zNear, float zFar);
vmkmStatusCode vmkmOrthoOffCenterLH_m4_32f(float* dst, float left, float right, float bottom, float top, float zNear, float zFar);
vmkmStatusCode vmkmOrthoOffCenterRH_m4_32f(float* dst, float left, float right, float bottom, float top, float zNear, float zFar);
vmkmStatusCode vmkmPerspectiveLH_m4_32f(float* dst, float viewWidth, float viewHeight, float zNear, float zFar);
vmkmStatusCode vmkmPerspectiveRH_m4_32f(float* dst, float viewWidth, float viewHeight, float zNear, float zFar);
vmkmStatusCode vmkmPerspectiveOffCenterLH_m4_32f(float* dst, float left, float right, float bottom, float top, float zNear, float zFar);
vmkmStatusCode vmkmPerspectiveOffCenterRH_m4_32f(float* dst, float left, float right, float bottom, float top, float zNear, float zFar);
vmkmStatusCode vmkmPerspectiveFovLH_m4_32f(float* dst, float fovY, float aspect, float zNear, float zFar);
vmkmStatusCode vmkmPerspectiveFovRH_m4_32f(float* dst, float fovY, float aspect, float zNear, float zFar);

/*
 * dst = (src2, 1) * src1, all four elements; v2 is taken as (x, y, 0, 1), v4 as it is.
 * Each result takes four floats, so that arrays of v2 and v3 need a stride of 16 or more to be transformed in place.
 */
vmkmStatusCode vmkmAffineTransform_m4v2_32f(const float* src1, const float* src2, float* dst);
vmkmStatusCode vmkmAffineTransform_m4v3_32f(const float* src1, const float* src2, float* dst);
vmkmStatusCode vmkmAffineTransform_m4v4_32f(const float* src1, const float* src2, float* dst);
vmkmStatusCode vmkmAffineTransform_m4v2a_32f(const float* src1, const float* src2, int32_t src2ObjStride,
                                             float* dst, int32_t dstObjStride, int32_t count);
vmkmStatusCode vmkmAffineTransform_m4v3a_32f(const float* src1, const float* src2, int32_t src2ObjStride,
                                             float* dst, int32_t dstObjStride, int32_t count);
vmkmStatusCode vmkmAffineTransform_m4v4a_32f(const float* src1, const float* src2, int32_t src2ObjStride,
                                             float* dst, int32_t dstObjStride, int32_t count);

/* Points: the same, divided by the last element, which is left out. */
vmkmStatusCode vmkmAffineTransformCoord_m4v2_32f(const float* src1, const float* src2, float* dst);
vmkmStatusCode vmkmAffineTransformCoord_m4v3_32f(const float* src1, const float* src2, float* dst);
vmkmStatusCode vmkmAffineTransformCoord_m4v2a_32f(const float* src1, const float* src2, int32_t src2ObjStride,
                                                  float* dst, int32_t dstObjStride, int32_t count);
vmkmStatusCode vmkmAffineTransformCoord_m4v3a_32f(const float* src1, const float* src2, int32_t src2ObjStride,
                                                  float* dst, int32_t dstObjStride, int32_t count);

/*
 * Directions: without translation and division. Normals of a surface stay at right angles to it if src1 moves, rotates and scales evenly;
 * otherwise take the transposed inverse of the matrix that transforms the points.
 */
vmkmStatusCode vmkmAffineTransformNormal_m4v2_32f(const float* src1, const float* src2, float* dst);
vmkmStatusCode vmkmAffineTransformNormal_m4v3_32f(const float* src1, const float* src2, float* dst);
vmkmStatusCode vmkmAffineTransformNormal_m4v2a_32f(const float* src1, const float* src2, int32_t src2ObjStride,
                                                   float* dst, int32_t dstObjStride, int32_t count);
vmkmStatusCode vmkmAffineTransformNormal_m4v3a_32f(const float* src1, const float* src2, int32_t src2ObjStride,
                                                   float* dst, int32_t dstObjStride, int32_t count);

/*
 * The point src4 as it appears on a screen: transformed by src3 (world), src2 (view) and src1 (projection), divided, and spread over the
 * viewport, with (0, 0) in its upper left corner and z from minZ to maxZ. A point whose z is not from minZ to maxZ is not visible: those
 * behind the eye come to places on the screen too. Arrays take the product of the matrices: far from the origin, their depths lose digits
 * that single points keep.
 */
vmkmStatusCode vmkmProject_m4v3_32f(const float* src1, const float* src2, const float* src3, const float* src4,
                                    float viewportWidth, float viewportHeight, float minZ, float maxZ, float* dst);
vmkmStatusCode vmkmProject_m4v3a_32f(const float* src1, const float* src2, const float* src3, const float* src4, int32_t src4ObjStride,
                                     float viewportWidth, float viewportHeight, float minZ, float maxZ,
                                     float* dst, int32_t dstObjStride, int32_t count);
/*
 * The way back, in double precision. Returns vmkmErrSingularMatrix if the determinant of the product of the matrices is nearer to 0 than
 * 2^-1014, or that of one of them is nothing but rounding error. An array is then left as it is; a single `dst` holds the point without the
 * viewport, in -1..1 and 0..1.
 */
vmkmStatusCode vmkmUnproject_m4v3_32f(const float* src1, const float* src2, const float* src3, const float* src4,
                                      float viewportWidth, float viewportHeight, float minZ, float maxZ, float* dst);
vmkmStatusCode vmkmUnproject_m4v3a_32f(const float* src1, const float* src2, const float* src3, const float* src4, int32_t src4ObjStride,
                                       float viewportWidth, float viewportHeight, float minZ, float maxZ,
                                       float* dst, int32_t dstObjStride, int32_t count);

/*
 * AffineTransform3DH: an array of points, here columns that the matrix transforms from the left: (x, y, z, w) = src1 * (src2[k], 1),
 * dst[k] = (x, y, z) / w. A translation stands in column 3: a matrix of the functions above is taken with src1RowStride 4 and
 * src1ElemStride 16.
 *
 * Works in place, but the results must not overlap each other. Returns the argument statuses, or vmkmErrZeroDivisor if a |w| is not above
 * FLT_MIN: the elements of such a point become FLT_MAX, all others are transformed.
 */
vmkmStatusCode vmkmAffineTransform3DH_mva_32f(const float* src1, int32_t src1RowStride, int32_t src1ElemStride,
                                              const float* src2, int32_t src2ObjStride, int32_t src2ElemStride,
                                              float* dst, int32_t dstObjStride, int32_t dstElemStride, int32_t count);

/* clang-format on */

#ifdef __cplusplus
}
#endif

#endif
