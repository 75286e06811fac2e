/*
 * Turns an error code from the lists into a thrown exception.
 */
#include "base/Vectors.h"

// The kind of list is dropped; a handler gets only the code.
void Error_Vectores_DG_i(int, int code) { throw TXErrorVectoresDG{code}; }
