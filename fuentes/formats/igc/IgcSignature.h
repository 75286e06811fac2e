#pragma once
#include <functional>
#include <memory>
#include <string_view>

#include "base/DString.h"

class TFicheroZKV;
class TVolGPS;
struct MD5Context;

// The program's own G record: "GAA23DE96" and the MD5 digest of all bytes before it and of a key that every
// installation shares. It shows that a file was changed; it is no approved recorder's.

// The digest of a file that is being written.
class TDatosFirmaIGC_md5_FicheroZKV {
public:
    TDatosFirmaIGC_md5_FicheroZKV();
    ~TDatosFirmaIGC_md5_FicheroZKV();

    int posicion = -1;  // of the record in a file that grows; -1: none

    void Reset();
    void Anyade(const char* bytes, int count);
    void ConnectToFitx(TFicheroZKV& file);  // all that it writes is added, until its FuncOut is cleared
    DString Fin(char first = 'G') const;    // the record, without a line end; more may be added afterwards

private:
    std::unique_ptr<MD5Context> contexto;
};

int func_out_firma_IGC(void* signature, char* bytes, int count);

struct TFirmaVarnoIGC {
    static bool EsFirma_Varno_GPS(const DString& record);  // of this version or a former one
    static bool Verifica_Firma_Fichero(const void* bytes, int count, const DString& record);
};

std::string_view SignedPart(std::string_view file);  // all before the first G record

// What `write` writes, followed by the track's record if it has the program's own signature.
bool WriteSigned(TVolGPS& track, TFicheroZKV& file, const std::function<bool()>& write);
// The same at the end of its file, in the place of the former record, at the cost of the new bytes. A file
// that wasn't signed, or has been changed, goes on unsigned.
bool AppendSigned(TVolGPS& track, TFicheroZKV& file, const std::function<bool()>& write);
bool StaysAsSigned(const TVolGPS& track);  // it will be saved as somebody else signed it
