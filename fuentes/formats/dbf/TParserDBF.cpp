/*
 * Reads, creates and edits dBASE tables: a header of 32-byte blocks, one for each column after the
 * first, and then records of one fixed length. Abre fills the columns from the file, while Crea
 * writes a header from columns that are already there. Cells are found by record number and column
 * offset, in the image in memory if there is one and otherwise in the file, and writes go to both.
 * Text passes through a code page that the caller, a side file, the header or the first non-ASCII
 * text settles. Changes of width or of the set of records rewrite what has to move, then bring the
 * state in memory into line.
 */
#include "formats/dbf/TParserDBF.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <numeric>

#include "base/TCodePageHelper.h"
#include "base/TMonitorProc.h"
#include "files/Warning_VarnoGPS.h"
#include "files/folders/SafePaths.h"
#include "files/folders/TFitxUtils.h"
#include "files/io/ByteReader.h"
#include "files/translations/TIdiomaDef.h"

namespace {

constexpr uint8_t kVersion = 3;
constexpr int kBlockSize = 32;  // of the header's start, and of each column's description
// The header keeps its own size and the record length in 16 bits each, hence the largest size.
constexpr int kCountPosition = 4, kLanguagePosition = 29, kNameSize = 11, kLargestSize = 65535;
constexpr char kEndOfColumns = 0x0D, kEndOfRecords = 0x1A;
constexpr int kWarningUnreadable = 17001, kRareError = 4;
constexpr int kUnknownEightBitPage = 1, kUtf8 = 65001;
constexpr uint8_t kPageOfSystem = 0x57;

constexpr int kRead = TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary;
constexpr int kChange = kRead | TFicheroZKV::MF_InPlace;
constexpr int kCreate = TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary | TFicheroZKV::MF_InPlace;
constexpr int kReplace = TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary | TFicheroZKV::MF_Safe;

bool Corrupted(DString& error) {
    error = "DBF file corrupted!";
    return false;
}

// ASCII bytes need no conversion, so callers skip the page for them. Empty text counts as ASCII.
bool IsAscii(std::string_view text) {
    return std::ranges::none_of(text, [](char c) { return c & 0x80; });
}

// Tables that name no page are often older than UTF-8.
void Decode(std::string_view stored, int codepage, DString& text) {
    text.Set(stored.data(), int(stored.size()));
    if (!IsAscii(stored)) text.SetCodepage(codepage, 0);
}

std::string InPage(const CDString& text, int codepage) {
    std::string stored(text.View());
    if (!IsAscii(stored))
        TCodePageHelper::Convierte(text.View(), text.GetCodepage(), TCodePageHelper::Normalise(codepage),
                                   stored);
    return stored;
}

// As many whole characters as fit, then `fill`.
std::string Encode(const CDString& text, int codepage, size_t width, char fill) {
    std::string stored = InPage(text, codepage);
    if (!IsAscii(stored)) {
        const int page = TCodePageHelper::Normalise(codepage);
        size_t end = 0;
        // Stops before the character that would pass `width`: in UTF-8, an "a" and two "ñ" in 4
        // bytes keep "añ", 3 bytes, and one fill. Counting at least 1 byte a turn keeps the loop
        // moving on bytes that form no character.
        while (end < stored.size()) {
            const int bytes = TCodePageHelper::CharacterBytes(&stored[end], int(stored.size() - end), page);
            const size_t next = end + size_t(std::max(bytes, 1));
            if (next > width) break;
            end = next;
        }
        stored.resize(end);
    }
    stored.resize(width, fill);
    return stored;
}

// What the ".cpg" file beside the table names; 0 without one.
int NamedCodepage(const TStringNomFitx& table) {
    TStringNomFitx side;
    TFicheroZKV file;
    DString name;
    if (!FindSideFile(table, "cpg", side) || !file.Abre(side, kRead) || !file.get_linea_CR(name)) return 0;
    // Brings two spellings to names that can be looked up: "ANSI 1252" becomes "1252", and
    // "8859-1" becomes "ISO8859-1".
    if (name.View().starts_with("ANSI ")) name = name.SubString(std::strlen("ANSI "));
    if (name.View().starts_with("8859")) name = DString("ISO") << name;
    return TCodePageHelper::CodepageNameToNum(name);
}

// What the header's language byte says; 0: nothing, as kPageOfSystem, which is that of whoever wrote it.
int LanguagePage(uint8_t language) {
    static constexpr std::pair<uint8_t, int> kPages[] = {
        {0x01, 437},  {0x02, 850},  {0x03, 1252}, {0x26, 866},  {0x4D, 936},  {0x58, 1252},
        {0x59, 1252}, {0x64, 852},  {0x65, 866},  {0x6A, 737},  {0x6B, 857},  {0x78, 950},
        {0x79, 949},  {0x7A, 936},  {0x7B, 932},  {0x7C, 874},  {0x7D, 1255}, {0x7E, 1256},
        {0xC8, 1250}, {0xC9, 1251}, {0xCA, 1254}, {0xCB, 1253}, {0xCC, 1257}};
    const auto* const found = std::ranges::find(kPages, language, &std::pair<uint8_t, int>::first);
    return found == std::end(kPages) ? 0 : found->second;
}

}  // namespace

// Gives the digits after the point, or -1 unless the whole text is one finite number: "12.50"
// gives 5 - 2 - 1 = 2, "7" gives 0, and empty text or " 7" gives -1.
int TCampoDBF::DecimalsOf(std::string_view number) {
    double value;
    const auto [end, problem] = std::from_chars(number.data(), number.data() + number.size(), value);
    if (problem != std::errc() || end != number.data() + number.size() || !std::isfinite(value)) return -1;
    const size_t point = number.find('.');
    return point == number.npos ? 0 : int(number.size() - point - 1);
}

// Decimals are left out: they don't change where the bytes of a cell lie.
bool TCampoDBF::operator==(const TCampoDBF& other) const {
    return name == other.name && type == other.type && width == other.width && offset == other.offset;
}

// Takes the larger width and decimals of the two: 10 and 2 with 8 and 4 become 10 and 4. Offsets
// are not touched, so they hold again only after Crea has laid out the columns.
bool TCampoDBF::Compatible(const TCampoDBF& other) {
    if (name != other.name || type != other.type) return false;
    width = std::max(width, other.width);
    decimals = std::max(decimals, other.decimals);
    return true;
}

// ---- The file

bool TParserDBF::Abre(const TStringNomFitx& name, DString& error, bool writable) {
    Cierra();
    name_ = name;
    // A page set before the call wins over the ".cpg" file, and that one over the header's
    // language byte.
    if (!codepage) codepage = NamedCodepage(name);
    // Falls back on reading when the file can't be opened for changes. The call still succeeds,
    // but writable_ stays false and the methods that write refuse.
    writable_ = writable && file_.Abre(name, kChange);
    if (!writable_ && !file_.Abre(name, kRead)) {
        error.Dsprintf(PtrIdiomaDef->DudazUZI[50], name.c_str());  // "File not found: %s"
        return false;
    }
    if (ReadHeader(error)) return true;
    Cierra();
    return false;
}

// Abre closes the first table and takes the copy's name, so later changes go to the copy. The page
// already found stays, whether or not a ".cpg" lies beside the copy.
bool TParserDBF::WorkOnCopy(const TStringNomFitx& copy, DString& error) {
    return TFitxUtils::Copy(name_, copy, error, true) && Abre(copy, error, true);
}

bool TParserDBF::ReadHeader(DString& error) {
    char block[kBlockSize];
    if (!file_.LeeTokenBin(block, kBlockSize) || block[0] != kVersion) return Corrupted(error);
    const auto language = uint8_t(block[kLanguagePosition]);
    if (!codepage) codepage = LanguagePage(language);
    const bool isOfSystem = language == kPageOfSystem;
    // This page helps to read non-ASCII texts when nothing names one; the next is for writing the
    // first such text into a table that has none.
    pageIfUnnamed_ = !language || isOfSystem ? TCodePageHelper::OldTexts : kUnknownEightBitPage;
    constexpr std::string_view kNoUtf8 = "\xFF";
    pageIfAscii_ =  // as other programs take it
        isOfSystem ? TCodePageHelper::ReadingPage(kNoUtf8, TCodePageHelper::OldTexts) : kUtf8;
    ByteReader header(block + kCountPosition, kBlockSize - kCountPosition);
    const int count = header.I32(), statedSize = header.U16();
    recordLength_ = header.U16();
    // The product needs 64 bits: 70000 records of 40000 bytes are 2.8 billion, more than an int
    // holds. Bytes left over after the last record are accepted.
    if (count < 0 || recordLength_ == 0 || 1LL * count * recordLength_ > file_.FileSize64())
        return Corrupted(error);
    if (!ReadColumns(error)) return false;
    // Three columns need 32 * 4 + 1 = 129 bytes. A larger stated size is kept, as the records
    // start only there.
    headerSize_ = std::max(statedSize, kBlockSize * (columns.Numero() + 1) + 1);
    if (headerSize_ > file_.FileSize64()) return Corrupted(error);
    count_ = count;
    return true;
}

bool TParserDBF::ReadColumns(DString& error) {
    columns.Vacia();
    for (int offset = 0;;) {
        char block[kBlockSize];
        const long long size = file_.ReadUpTo(block, kBlockSize);
        // Looked at before the size, since a table without records may end right after this mark,
        // with less than a full block to read.
        if (size > 0 && block[0] == kEndOfColumns) return true;
        // The limit on columns, 65535 / 32 = 2047, ends the search in a file that has no end mark.
        if (size < kBlockSize || columns.Numero() > kLargestSize / kBlockSize) return Corrupted(error);
        ByteReader description(block, kBlockSize);
        TCampoDBF column;
        Decode(description.PaddedText(kNameSize), PageToRead(), column.name);
        column.type = char(description.U8());
        description.Skip(4);
        column.width = description.U8();
        column.decimals = description.U8();
        // Offsets leave out the deletion flag that starts a record, so cells are read at offset +
        // 1. Widths 10 and 5 give offsets 0 and 10.
        column.offset = std::exchange(offset, offset + column.width);
        // With that flag, the widths may add up to at most recordLength_ - 1.
        if (offset >= recordLength_) {
            error = DString("Error reading DBF fields ") << name_.nom_fitx_ext();
            return false;
        }
        columns.Anyade(std::move(column));
    }
}

// The columns must be filled in beforehand; their offsets, the record length and the header size
// are worked out here. The table starts with no records.
bool TParserDBF::Crea(const TStringNomFitx& name, DString& error) {
    Cierra();
    name_ = name;
    // Starts at 1 for the deletion flag: widths 10 and 5 give offsets 0 and 10 and a length of 16.
    recordLength_ = 1;
    for (TCampoDBF& column : columns)
        column.offset = std::exchange(recordLength_, recordLength_ + column.width) - 1;
    headerSize_ = kBlockSize * (columns.Numero() + 1) + 1;
    if (recordLength_ > kLargestSize || headerSize_ > kLargestSize) {
        TFicheroZKV::ComposeStringError(error, kCreate, name);
        return false;
    }
    writable_ = file_.Abre(name, kCreate, &error);
    if (!writable_) return false;
    // Known from the start, so PageOfTexts never has to search this table's records.
    pageOfTexts_ = TCodePageHelper::Normalise(codepage);

    const char zeros[kBlockSize] = {};
    TTempsUTC today;
    today.Set_Ahora();
    file_ << kVersion << uint8_t(today.Anyo - 1900) << uint8_t(today.Mes) << uint8_t(today.Dia) << count_
          << uint16_t(headerSize_) << uint16_t(recordLength_);
    // Completes the first block: 12 bytes are written before these 20. The language byte, at 29,
    // is thus zero.
    file_.PonTokenBin(zeros, 20);
    for (const TCampoDBF& column : columns) {
        // The name gets at most 10 bytes; the eleventh is the zero that ends the string.
        file_.PonTokenBin(Encode(column.name, codepage, kNameSize - 1, '\0').c_str(), kNameSize);
        // The plain 0 is an int, whose 4 bytes are those that ReadColumns skips. With the name,
        // type, width, decimals and 14 zeros they make 32.
        file_ << column.type << 0 << column.width << column.decimals;
        file_.PonTokenBin(zeros, 14);
    }
    file_ << kEndOfColumns;
    return true;
}

bool TParserDBF::CreaCopiandoHeader(const TStringNomFitx& name, const TParserDBF& model, DString& error) {
    ImportaHeader(model);
    return Crea(name, error);
}

// Leaves the columns, the name and the codepage as they are; Crea relies on this, as it closes
// first and then uses the columns. Without an open file it succeeds.
bool TParserDBF::Cierra(DString* error) {
    DeleteCache();
    count_ = 0;
    pageOfTexts_.reset();
    widenings_.clear();
    writable_ = false;
    return !file_.Abierto() || file_.CierraEx(true, error);
}

void TParserDBF::ImportaHeader(const TParserDBF& model) {
    columns = model.columns;
    recordLength_ = model.recordLength_;
    headerSize_ = model.headerSize_;
}

// Equal headers have the same columns in the same order, so a record of one table can be copied to
// the other byte by byte.
bool TParserDBF::ComparaHeader(const TParserDBF& other) const {
    if (recordLength_ != other.recordLength_ || columns.Numero() != other.columns.Numero()) return false;
    for (int i = 0; i < columns.Numero(); i++)
        if (columns[i] != other.columns[i]) return false;
    return true;
}

// Widens the columns that both have and appends those that only `other` has, but answers false
// when a shared name has two types. Meant for a header still to be written, as the offsets are not
// worked out again.
bool TParserDBF::CompatibleHeader(const TParserDBF& other) {
    std::vector<TCampoDBF> missing;
    for (const TCampoDBF& theirs : other.columns) {
        bool found = false;
        for (TCampoDBF& mine : columns) {
            if (mine.name != theirs.name) continue;
            if (!mine.Compatible(theirs)) return false;
            found = true;
        }
        if (!found) missing.push_back(theirs);
    }
    for (const TCampoDBF& column : missing) columns.Anyade(column);
    return true;
}

int TParserDBF::GetNumCampo(const char* name) const {
    for (int i = 0; i < columns.Numero(); i++)
        if (columns[i].name.Strcmpi(name) == 0) return i;
    return -1;
}

// A `maxBytes` of 0 or less sets no limit. When the table is too large or can't be read there is
// no image, and cells go on being read from the file.
void TParserDBF::Cache_To_Ram(TMonitorProc* monitor, long long maxBytes) {
    constexpr int kBytesPerStep = 1 << 20;
    DeleteCache();
    if (!file_.Abierto() || (maxBytes > 0 && file_.FileSize64() > maxBytes)) return;
    // "Reading: "
    if (monitor) monitor->Process = DString(PtrIdiomaDef->Fendrilo[23014]) << name_.nom_fitx_ext();
    image_.resize(size_t(count_) * recordLength_);
    cached_ =
        file_.Posicionate64(headerSize_) &&
        (image_.empty() || file_.LeeTokenBin(image_.data(), std::ssize(image_), monitor, kBytesPerStep));
    if (!cached_) DeleteCache();
    if (monitor) monitor->Process = "";
}

void TParserDBF::DeleteCache() {
    cached_ = false;
    sortedColumn_ = -1;
    // Swapping with an empty vector gives the memory back, which clear() need not do. Without the
    // order, record numbers mean places in the file again.
    std::vector<char>().swap(image_);
    std::vector<int>().swap(fileOrder_);
}

// ---- Wider columns

static bool Grows(const TCampoDBF& column) {
    return column.type == TCampoDBF::kText || column.type == TCampoDBF::kNumber;
}

// Counts bytes in the page that the text would be stored in: "ñ" is 1 in page 1252 and 2 in UTF-8.
// PageFor may settle the table's page on the way.
int TParserDBF::BytesOf(const CDString& text) { return int(InPage(text, PageFor(text)).size()); }

bool TParserDBF::CanHold(int column, const CDString& value) {
    return !Grows(columns[column]) || BytesOf(value) <= std::max(kWidestColumn, int(columns[column].width));
}

// Asks for no more than kWidestColumn; what still doesn't fit is cut by Encode. "12.345" in a
// number column of width 5 with 2 decimals asks for 6 and 3.
bool TParserDBF::MakeRoomFor(int column, const CDString& value) {
    const TCampoDBF& place = columns[column];
    return !Grows(place) || Widen(column, std::min(BytesOf(value), kWidestColumn),
                                  place.type == TCampoDBF::kNumber ? TCampoDBF::DecimalsOf(value.View()) : 0);
}

// Pairs columns by position, not by name. Each column that changes rewrites the whole file.
bool TParserDBF::BecomeAsWideAs(const TParserDBF& other) {
    for (int i = 0; i < std::min(columns.Numero(), other.columns.Numero()); i++)
        if (!Widen(i, other.columns[i].width, other.columns[i].decimals)) return false;
    return true;
}

// Columns only grow. The file is rewritten first, and the layout in memory follows only if that
// worked, so on failure the old one still holds.
bool TParserDBF::Widen(int column, int width, int decimals) {
    constexpr size_t kLengthPosition = 10, kWidthPosition = 16, kDecimalsPosition = 17;
    TCampoDBF& place = columns[column];
    const int more = std::max(width - place.width, 0), length = recordLength_ + more;
    // Also absorbs the -1 that DecimalsOf gives for text that is no number.
    decimals = std::max(decimals, int(place.decimals));
    if (!more && decimals == place.decimals) return true;

    std::string header(size_t(headerSize_), '\0');
    if (!writable_ || length > kLargestSize || !file_.LeeBytesPos(0, header.data(), headerSize_))
        return false;
    // Block 0 is the table's own, so column 2 is described at 32 * 3 = 96.
    char* const description = &header[size_t(kBlockSize) * (size_t(column) + 1)];
    header[kLengthPosition] = char(length), header[kLengthPosition + 1] = char(length >> 8);
    description[kWidthPosition] = char(place.width + more);
    description[kDecimalsPosition] = char(decimals);
    // Numbers stay at the right edge of their column.
    const int at = 1 + place.offset + (place.type == TCampoDBF::kText ? int(place.width) : 0);
    // Added before writing, since WriteWider stretches records by this list. A text column at
    // offset 10, 5 wide, that gains 3 gets its blanks at 1 + 10 + 5 = 16. The entry stays
    // afterwards for records that were read earlier and are still to be written.
    if (more) widenings_.push_back({size_t(recordLength_), size_t(at), size_t(more)});
    if (!WriteWider(header)) {
        if (more) widenings_.pop_back();
        return false;
    }

    std::string image;
    // Has to run while recordLength_ is still the old length, by which the image is cut into
    // records.
    for (int record = 0; cached_ && record < count_; record++) {
        std::string wider(InImage(record), size_t(recordLength_));
        FitOldRecord(wider);
        image += wider;
    }
    image_.assign(image.begin(), image.end());
    place.width = uint8_t(place.width + more);
    place.decimals = uint8_t(decimals);
    for (int i = column + 1; i < columns.Numero(); i++) columns[i].offset += more;
    recordLength_ = length;
    return true;
}

// Beside the file, and then in its place.
bool TParserDBF::WriteWider(std::string header) {
    TFicheroZKV wider;
    bool written = file_.Posicionate64(headerSize_) && wider.Abre(name_, kReplace) &&
                   wider.PonTokenBin(header.data(), headerSize_);
    for (int i = 0; i < count_ && written; i++) {
        std::string record(size_t(recordLength_), '\0');
        written = file_.LeeTokenBin(record.data(), recordLength_);
        FitOldRecord(record);
        written = written && wider.PonTokenBin(record.data(), std::ssize(record));
    }
    // The old file must be closed before the new one takes its place, and is closed only once
    // everything has been written.
    written = written && wider.PonTokenBin(&kEndOfRecords, 1) && file_.CierraEx();
    written = wider.CierraEx(written) && written;
    // Before that close a failure leaves file_ open; after it, the table is opened again,
    // whichever version now bears the name.
    return (file_.Abierto() || file_.Abre(name_, kChange)) && written;
}

void TParserDBF::FitOldRecord(std::string& record) const {
    // Entries apply in the order they were made, each to its own length: with 16 to 19 and 19 to
    // 25 listed, a record of 16 passes through both, and one of 25 stays as it is.
    for (const Widening& widening : widenings_)
        if (record.size() == widening.length) record.insert(widening.at, widening.more, ' ');
}

// ---- Cells and records

long long TParserDBF::FilePosition(int record) const {
    // fileOrder_ says where each record of a reordered image lies in the file. Records appended
    // later are beyond the list and lie at their own number.
    return headerSize_ +
           1LL * recordLength_ * (size_t(record) < fileOrder_.size() ? fileOrder_[size_t(record)] : record);
}

// The view points into the image or buffer_, so it must be used or copied before the next call. It
// has `size` bytes even when reading fails: they are then blanks, with a warning.
std::string_view TParserDBF::Bytes(int record, int offset, int size) {
    const bool exists = record >= 0 && record < count_;
    if (exists && cached_) return {InImage(record) + offset, size_t(size)};
    buffer_.resize(size_t(size));
    if (exists && file_.LeeBytesPos(FilePosition(record) + offset, buffer_.data(), size)) return buffer_;
    Warning_VarnoGPS(kWarningUnreadable,
                     DString("Error reading DBF data nreg=") << record << " " << name_.nom_fitx_ext(),
                     kRareError);
    return buffer_.assign(size_t(size), ' ');
}

// A record past the end is created first, with blank ones up to it. The bytes may run on over
// several records, as KeepRows has them do.
bool TParserDBF::Write(int record, int offset, std::string_view bytes) {
    if (!writable_ || record < 0 || (record >= count_ && !Incre_Registros(record + 1))) return false;
    if (cached_) std::ranges::copy(bytes, InImage(record) + offset);
    return file_.Posicionate64(FilePosition(record) + offset) &&
           file_.PonTokenBin(bytes.data(), std::ssize(bytes));
}

void TParserDBF::GetValorCampo(int record, int column, DString& value) {
    const TCampoDBF& place = columns[column];
    const std::string_view cell = Bytes(record, place.offset + 1, place.width);
    // A zero byte ends the cell early. Blanks then go from both ends, so "  12.5 " reads as "12.5"
    // and a blank cell as empty text.
    const char *start = cell.data(), *end = start + strnlen(start, cell.size());
    while (end - start >= 8 && std::memcmp(end - 8, "        ", 8) == 0) end -= 8;
    while (end > start && end[-1] == ' ') --end;
    while (start < end && *start == ' ') ++start;
    Decode({start, end}, PageToRead(), value);
}

int TParserDBF::PageOfTexts() {
    if (codepage > 0) return codepage;
    // Stops at the first record with a non-ASCII byte and judges the page by that whole record.
    for (int record = 0; record < count_ && !pageOfTexts_; record++)
        if (const std::string_view texts = Bytes(record, 0, recordLength_); !IsAscii(texts))
            pageOfTexts_ = TCodePageHelper::ReadingPage(texts, pageIfUnnamed_);
    // 0 means searched and found only ASCII, whereas no value means not searched yet. So the
    // search runs once.
    if (!pageOfTexts_) pageOfTexts_ = 0;
    return *pageOfTexts_;
}

// Converts to the page and back: a letter that the page lacks doesn't return the same. If the
// first conversion fails, the answer is yes.
bool TParserDBF::HasLettersOf(const CDString& text) {
    const int known = PageOfTexts(), page = known ? known : pageIfAscii_;
    std::string stored, back;
    if (!TCodePageHelper::Convierte(text.View(), text.GetCodepage(), page, stored)) return true;
    TCodePageHelper::Convierte(stored, page, text.GetCodepage(), back);
    return back == text.View();
}

// Other programs don't look at the letters of each text, so all get the same page, unless it lacks some.
int TParserDBF::PageFor(const CDString& text) {
    // ASCII text leaves the page open, so a later text can still settle it.
    if (codepage > 0 || IsAscii(text.View())) return codepage;
    const int known = PageOfTexts(), used = !HasLettersOf(text) ? kUtf8 : known ? known : pageIfAscii_;
    // The first non-ASCII text settles the page for those after it. In a table that already has
    // one, a text that needs UTF-8 doesn't change it.
    if (!known) pageOfTexts_ = used;
    return used;
}

bool TParserDBF::SetValorCampo(int record, int column, const CDString& value) {
    const TCampoDBF& place = columns[column];
    // The new value may be out of order, so the column no longer counts as sorted; the records
    // stay where they are.
    if (column == sortedColumn_) sortedColumn_ = -1;
    return Write(record, place.offset + 1, Encode(value, PageFor(value), place.width, ' '));
}

void TParserDBF::GetRegistro(int record, char* bytes) {
    std::ranges::copy(Bytes(record, 0, recordLength_), bytes);
}

std::string TParserDBF::ReadRecord(int record) { return std::string(Bytes(record, 0, recordLength_)); }

bool TParserDBF::WriteRecord(int record, std::string_view bytes) {
    std::string fitted(bytes);
    // A record read before a column grew still has the old length, and gets its blanks in the
    // right place here. The resize alone would add them at the end and shift the later cells.
    FitOldRecord(fitted);
    fitted.resize(size_t(recordLength_), ' ');
    sortedColumn_ = -1;
    return Write(record, 0, fitted);
}

int TParserDBF::Crea_Nuevo_Registro() { return Incre_Registros(count_ + 1) ? count_ - 1 : -1; }

bool TParserDBF::Incre_Registros(int count) {
    if (!writable_ || count < 0) return false;
    // KeepRows empties fileOrder_ before it calls back here, so the second pass goes on below.
    if (size_t(count) < fileOrder_.size()) {  // which records go is said in the image's order
        std::vector<int> kept(static_cast<size_t>(count));
        std::iota(kept.begin(), kept.end(), 0);
        return KeepRows(kept);
    }
    const std::string blank(size_t(recordLength_), ' ');
    // Starts at the old end mark when growing, and after the last record kept when shrinking. The
    // file itself gets no shorter: the count says where the table ends.
    bool written = file_.Posicionate64(headerSize_ + 1LL * recordLength_ * std::min(count, count_));
    for (int record = count_; record < count && written; record++)
        written = file_.PonTokenBin(blank.data(), recordLength_);
    if (!written || !file_.PonTokenBin(&kEndOfRecords, 1)) return false;
    if (count > count_) sortedColumn_ = -1;
    if (cached_) image_.resize(size_t(count) * recordLength_, ' ');
    count_ = count;
    return SetNumero(count);
}

bool TParserDBF::SetNumero(int count) {
    return writable_ && file_.Posicionate(kCountPosition) && file_.PonTokenBin(&count, sizeof count);
}

// Writing at count_, one past the end, appends. The bytes go over unconverted, so both tables need
// the same layout and page.
bool TParserDBF::CopiaRegistro(TParserDBF& source, int record) {
    return WriteRecord(count_, source.ReadRecord(record));
}

bool TParserDBF::RemoveRecords(std::vector<int> records) {
    // Sorted for the binary search; repeated numbers, or numbers of no record, change nothing.
    std::ranges::sort(records);
    std::vector<int> kept;
    for (int record = 0; record < count_; record++)
        if (!std::ranges::binary_search(records, record)) kept.push_back(record);
    return KeepRows(kept);
}

bool TParserDBF::KeepRows(std::span<const int> rows) {
    if (!writable_) return false;
    size_t first = 0;  // of those that change their place
    // Leading records that keep their place are not rewritten: keeping 0, 1, 3 and 4 of five gives
    // `first` = 2, and only two records move. With a reordered image all are written.
    while (fileOrder_.empty() && first < rows.size() && first < size_t(count_) && rows[first] == int(first))
        first++;

    const size_t length = size_t(recordLength_);
    std::string moved;
    moved.reserve((rows.size() - first) * length);
    // Collected before anything is written, as a row may lie where another one goes. A number that
    // is no record gives a blank row.
    for (const int row : rows.subspan(first))
        row >= 0 && row < count_ ? moved.append(Bytes(row, 0, recordLength_)) : moved.append(length, ' ');

    // From here on the file takes the order of `rows`, so the old order must go before
    // Incre_Registros and Write work out positions.
    fileOrder_.clear();
    sortedColumn_ = -1;
    return Incre_Registros(int(rows.size())) && (moved.empty() || Write(int(first), 0, moved));
}
