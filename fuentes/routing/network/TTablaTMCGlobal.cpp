/*
 * Keeps traffic codes as text records of one length in a single string, so that an index leads
 * straight to its record. Reading a file takes the head and either loads the records or only notes
 * where they lie; the first lookup or a save then fetches them. A record becomes bit fields when
 * it is asked for, and text again from those.
 */
#include "routing/network/TTablaTMCGlobal.h"

#include "files/io/TFicheroThreaded.h"

namespace {

constexpr std::string_view kKinds = "-N+P", kHexDigits = "0123456789ABCDEF";
constexpr size_t kCodeLength = 10;
// In "+E12P01234" the country E is at 1, the table 12 at 2 and 3, the kind P at 4, and the
// location fills 5 to 9.
enum Place { Sign, Country, Table, Kind = Table + 2, Location };

int NumberIn(std::string_view digits) {
    int number = 0;
    std::from_chars(digits.data(), digits.data() + digits.size(), number);
    return number;
}

}  // namespace

void TTablaTMCGlobal::Vacia() {
    records_.clear();
    count_ = recordSize_ = 0;
    file_ = nullptr;
}

void TTablaTMCGlobal::Compila_GTMC(std::span<const std::string> codes) {
    Vacia();
    size_t longest = 0;
    for (const std::string& code : codes) longest = std::max(longest, code.size());
    count_ = int(codes.size());
    // An even length with at least two zeros at the end, where GetBitsTMC cuts the text: a longest
    // code of 10 gives 12, one of 11 gives 14.
    recordSize_ = int((longest + 1) / 2 * 2 + 2);
    for (const std::string& code : codes) records_.append(code).append(recordSize_ - code.size(), '\0');
}

bool TTablaTMCGlobal::Lee_Fitx(TFicheroThreaded& file, bool lazy) {
    Vacia();
    int count, size;
    file >> count >> size;
    if (count < 1) return true;
    position_ = file.PosActual64();
    const long long bytes = int64_t{count} * size;
    if (size < 1 || bytes > file.FileSize64() - position_) return false;
    count_ = count, recordSize_ = size, file_ = &file;
    if (!lazy) Carga_Fitx();
    return file.Posicionate64(position_ + bytes);
}

void TTablaTMCGlobal::Carga_Fitx() {
    const std::lock_guard once(loading_);
    // Taking the pointer away makes this happen once; threads that waited at the lock find null
    // and go on. A failed read isn't repeated: the records stay empty while the count remains, so
    // GetBitsTMC must test both.
    TFicheroThreaded* file = std::exchange(file_, nullptr);
    if (!file) return;
    records_.resize(size_t(count_) * recordSize_);
    const TCriticalSectionZKVEntra lock(file->Lock);
    if (!file->LeeBytesPos(position_, records_.data(), std::ssize(records_))) records_.clear();
}

void TTablaTMCGlobal::Guarda_Fitx(TFicheroZKV& file) {
    Carga_Fitx();
    (file << (records_.empty() ? 0 : count_) << recordSize_)
        .PonTokenBin(records_.data(), std::ssize(records_));
}

bool TTablaTMCGlobal::GetBitsTMC(int index, TTMCbits& bits) {
    Carga_Fitx();
    if (index < 0 || index >= count_ || records_.empty()) return false;
    const std::string_view record(records_.data() + size_t(index) * recordSize_, recordSize_);
    bits = strTMCtoBitsTMC(record.substr(0, record.find('\0')));
    return true;
}

bool TTablaTMCGlobal::GetString(int index, DString& text) {
    TTMCbits bits;
    if (!GetBitsTMC(index, bits)) return false;
    text = bitsTMCtoStrTMC(bits);
    return true;
}

TTMCbits TTablaTMCGlobal::strTMCtoBitsTMC(std::string_view text) {
    TTMCbits bits;
    // A code that goes on is longer than ten characters, as "+E12P01234 ;". The number's parsing
    // stops at the space, so the location is still 1234.
    bits.last = text.size() <= kCodeLength;
    if (text.size() <= Location) return bits;
    const auto placeIn = [](std::string_view all, char c) {
        return all.find(c) == all.npos ? 0 : unsigned(all.find(c));
    };
    bits.positive = text[Sign] == '+';
    bits.country = placeIn(kHexDigits, text[Country]);
    bits.table = NumberIn(text.substr(Table, Kind - Table));
    bits.kind = placeIn(kKinds, text[Kind]);
    bits.location = NumberIn(text.substr(Location));
    return bits;
}

DString TTablaTMCGlobal::bitsTMCtoStrTMC(TTMCbits bits) {
    return DString().Dsprintf("%c%c%02d%c%05d", bits.positive ? '+' : '-', kHexDigits[bits.country],
                              int(bits.table), kKinds[bits.kind], int(bits.location));
}
