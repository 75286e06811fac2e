#pragma once
#include <mutex>
#include <span>
#include <string>
#include <vector>

#include "base/DString.h"

class TFicheroThreaded;
class TFicheroZKV;

// A location code of traffic messages, such as "+E12P01234".
struct TTMCbits {
    uint32_t positive : 1 = 0;
    uint32_t kind : 2 = 0;  // "-", "N", "+" or "P"
    uint32_t table : 8 = 0;
    uint32_t country : 4 = 0;
    uint32_t location : 16 = 0;
    uint32_t last : 1 = 0;  // else the road's next code follows in the table
};

// The location codes of a map's roads, which its cells name by their places. They are read at the first
// question, which any thread may ask.
class TTablaTMCGlobal {
public:
    void Compila_GTMC(std::span<const std::string> codes);  // one that ends in " ;" goes on in the next
    bool Lee_Fitx(TFicheroThreaded& file, bool lazy);       // lazy: the file stays open
    void Guarda_Fitx(TFicheroZKV& file);
    void Vacia();

    int Numero() const { return count_; }
    bool GetBitsTMC(int index, TTMCbits& bits);
    bool GetString(int index, DString& text);
    size_t Memoria_Usada() const { return records_.size(); }

    static TTMCbits strTMCtoBitsTMC(std::string_view text);
    static DString bitsTMCtoStrTMC(TTMCbits bits);

private:
    void Carga_Fitx();

    std::mutex loading_;
    std::string records_;
    int count_ = 0, recordSize_ = 0;
    TFicheroThreaded* file_ = nullptr;  // until they are read
    long long position_ = 0;
};
