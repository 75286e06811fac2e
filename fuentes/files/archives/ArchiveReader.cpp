/*
 * Reads three kinds of archive: the program's own multiple file, zip and tar. Abre recognizes the
 * kind by the first bytes and builds a directory, or takes one that is already known. An entry is
 * then read by OpenEntry, by Lee until it gives 0, and by CloseEntry, which tells whether all of
 * it came and was intact; Extract does the whole round into a file. One file position, one byte
 * count and one checksum serve the open entry, so entries are read one at a time.
 */
#include "files/archives/ArchiveReader.h"

#include "base/TCodePageHelper.h"
#include "base/TMonitorProc.h"
#include "base/TTemps.h"
#include "files/archives/MultiFileFormat.h"
#include "files/archives/ZipCallbacks.h"
#include "files/codecs/DeflateLimit.h"
#include "files/codecs/UTF8.h"
#include "files/translations/Told.h"

#include <archive.h>
#include <archive_entry.h>
#include <endian.h>
#include <minizip/unzip.h>
#include <zlib.h>

#include <algorithm>
#include <climits>
#include <filesystem>
#include <numeric>

namespace {

constexpr size_t kMaxEntries = 100000;
constexpr int kBlock = 1 << 16;

// Old programs write names in the page of DOS.
DString EntryName(std::string_view t) {
    std::string converted;
    // A name that is valid UTF-8 is taken as such. Otherwise, as in "caf" followed by the byte
    // 0x82, page 437 makes it "café". converted is declared outside because t becomes a view of
    // it.
    if (UTF8::ValidPart(t) < t.size())
        t = converted = TCodePageHelper::FromUtf16(TCodePageHelper::A_UTF16(t, 437), 65001);
    return DString(t.data(), static_cast<int>(t.size()), 65001);
}

}  // namespace

// Reads directories of all kinds. What isn't as it should be throws the reason.
class DirectoryReader {
public:
    static std::shared_ptr<ArchiveDirectory> Lee(TFicheroZKV& file) {
        // Zeros fill what a short file leaves open, so the comparisons below never read chance
        // bytes.
        char head[512] = {};
        const long long n = file.ReadUpTo(head, sizeof head);
        auto directory = std::make_shared<ArchiveDirectory>();
        if (std::memcmp(head, MultiFileFormat::kMark, sizeof MultiFileFormat::kMark) == 0) {
            directory->kind_ = ArchiveDirectory::Tipo::Multiple;
            ReadMultiple(file, *directory);
        } else if (std::memcmp(head, "PK", 2) == 0) {
            directory->kind_ = ArchiveDirectory::Tipo::Zip;
            const bool blank = std::memcmp(head, "PK\5\6", 4) == 0;  // the end record alone
            if (!blank) ReadZip(file, *directory);
        } else if (n == sizeof head && std::memcmp(head + 257, "ustar", 5) == 0) {
            directory->kind_ = ArchiveDirectory::Tipo::Tar;
            ReadTar(file, *directory);
        } else {
            throw "it is no archive";
        }
        directory->Index();
        return directory;
    }

private:
    static void Anyade(ArchiveDirectory& d, ArchiveEntry&& entry) {
        if (d.entries_.size() == kMaxEntries) throw "too many entries";
        d.entries_.push_back(std::move(entry));
    }

    static void ReadMultiple(TFicheroZKV& f, ArchiveDirectory& d) {
        using namespace MultiFileFormat;
        constexpr const char* kDamaged = "the index is damaged";
        const long long total = f.FileSize64();
        int version = 0, reserve = 0, number = 0;
        long long index = 0;
        if (!f.Posicionate64(sizeof kMark)) throw kDamaged;
        f >> version >> reserve >> index;
        if (version != kVersion) throw "made by a newer program";
        // The index needs at least 8 bytes, 4 for the number of entries and 4 for its checksum.
        // kMaxIndex bounds the memory requested below.
        if (index < kHeader || index > total - 8 || total - index > kMaxIndex) throw kDamaged;

        std::vector<unsigned char> bytes(total - index);
        if (!f.LeeBytesPos(index, bytes.data(), static_cast<long long>(bytes.size()))) throw kDamaged;
        const size_t length = bytes.size() - 4;
        uint32_t crc;
        std::memcpy(&crc, &bytes[length], 4);
        if (le32toh(crc) != crc32_z(0, bytes.data(), length)) throw kDamaged;

        size_t pos = 0;
        auto take = [&](auto& v) {
            // pos never passes length, so the subtraction can't wrap. A number of entries that is
            // too high ends here too, when the bytes run out.
            if (length - pos < sizeof v) throw kDamaged;
            std::memcpy(&v, &bytes[pos], sizeof v);
            pos += sizeof v;
        };
        take(number);
        for (int i = 0; i < number; ++i) {
            uint16_t n;
            take(n);
            // One more byte follows each name and is skipped with it.
            if (length - pos < n + 1u) throw kDamaged;
            ArchiveEntry e;
            e.Nombre = DString(reinterpret_cast<char*>(&bytes[pos]), n, 65001);
            pos += n + 1;
            take(e.Pos), take(e.Tamanyo), take(e.Crc32), take(e.Date);
            // Pos is compared with index first; then index - Pos can't be negative, and no sum is
            // made that could overflow.
            if (e.Pos < kHeader || e.Tamanyo < 0 || e.Pos > index || e.Tamanyo > index - e.Pos)
                throw kDamaged;
            Anyade(d, std::move(e));
        }
    }

    static void ReadZip(TFicheroZKV& f, ArchiveDirectory& d) {
        zlib_filefunc64_def functions = ZipFunctions(f);
        const std::unique_ptr<void, int (*)(void*)> zip(unzOpen2_64("", &functions), unzClose);
        if (!zip) throw "the zip directory is missing or damaged";
        // Both lengths are 16-bit numbers in a zip, so 65536 bytes hold the longest, 65535, with a
        // closing zero.
        std::vector<char> name(65536), extra(65536);
        const long long total = f.FileSize64();
        int state = unzGoToFirstFile(zip.get());
        for (; state == UNZ_OK; state = unzGoToNextFile(zip.get())) {
            unz_file_info64 info;
            unz64_file_pos place;
            if (unzGetCurrentFileInfo64(zip.get(), &info, name.data(), name.size(), extra.data(),
                                        extra.size(), nullptr, 0) != UNZ_OK ||
                unzGetFilePos64(zip.get(), &place) != UNZ_OK)
                throw "the zip directory is damaged";
            ArchiveEntry e;
            e.Nombre = EntryName({name.data(), strnlen(name.data(), info.size_filename)});
            e.Tamanyo = static_cast<long long>(info.uncompressed_size);
            e.Crc32 = static_cast<uint32_t>(info.crc);
            e.Compressed = static_cast<long long>(info.compressed_size);
            e.Header = ReadPlace(f, static_cast<long long>(place.pos_in_zip_directory),
                                 {extra.data(), info.size_file_extra});
            const tm_unz& t = info.tmu_date;
            TTemps utc;
            // Zip dates are local time, and the library counts months from 0.
            Pasa_a_UTC(
                TTemps(t.tm_year, t.tm_mon + 1, t.tm_mday, t.tm_hour, t.tm_min, static_cast<float>(t.tm_sec)),
                utc);
            e.Date = static_cast<long long>(utc.Segs1970());
            // The comparison is unsigned, so it also catches a size of 2^63 or more, which has
            // become negative in e.Compressed.
            if (info.compressed_size > static_cast<ZPOS64_T>(total) || !CanUnzipTo(e.Compressed, e.Tamanyo))
                throw "the zip directory is damaged";
            Anyade(d, std::move(e));
        }
        if (state != UNZ_END_OF_LIST_OF_FILE) throw "the zip directory is damaged";
    }

    // Where the entry begins, which the library keeps to itself. Beyond 4 GB the number is the
    // last of those in the extra field 1, behind the sizes that don't fit either.
    static long long ReadPlace(TFicheroZKV& f, long long record, std::string_view extra) {
        // In a directory record the compressed and the full size stand at 20 and 24, the place of
        // the entry's header at 42. The file position is put back because the zip library reads
        // through the same file.
        uint32_t sizes[2], place;
        const long long pos = f.PosActual64();
        const bool ok = f.LeeBytesPos(record + 20, sizes, sizeof sizes) &&
                        f.LeeBytesPos(record + 42, &place, sizeof place) && f.Posicionate64(pos);
        if (!ok) throw "the zip directory is damaged";
        if (place != UINT32_MAX) return le32toh(place);
        // The extra field holds only those numbers that didn't fit. If just one of the sizes is
        // all ones, before is 8 and the place is in bytes 8 to 15; with both it is 16.
        const size_t before = 8 * ((sizes[0] == UINT32_MAX) + (sizes[1] == UINT32_MAX));
        while (extra.size() >= 4) {
            uint16_t field[2];
            std::memcpy(field, extra.data(), 4);
            extra.remove_prefix(4);
            // Cut to what is left, so that a wrong length can't lead beyond the extra data.
            const size_t n = std::min<size_t>(le16toh(field[1]), extra.size());
            uint64_t length;
            if (le16toh(field[0]) == 1 && n >= before + sizeof length) {
                std::memcpy(&length, &extra[before], sizeof length);
                return static_cast<long long>(le64toh(length));
            }
            extra.remove_prefix(n);
        }
        throw "the zip directory is damaged";
    }

    static void ReadTar(TFicheroZKV& f, ArchiveDirectory& d) {
        struct Source {
            TFicheroZKV& file;
            std::vector<char> block;
        } tarBytes{f, std::vector<char>(kBlock)};
        // Lee has already read the first 512 bytes to recognize the kind.
        f.Posicionate64(0);
        const std::unique_ptr<archive, int (*)(archive*)> tar(archive_read_new(), archive_read_free);
        archive_read_support_format_tar(tar.get());
        archive_read_set_read_callback(tar.get(), [](archive*, void* o, const void** data) -> la_ssize_t {
            Source& source = *static_cast<Source*>(o);
            *data = source.block.data();
            return source.file.ReadUpTo(source.block.data(), kBlock);
        });
        archive_read_set_skip_callback(tar.get(), [](archive*, void* o, la_int64_t n) -> la_int64_t {
            TFicheroZKV& file = static_cast<Source*>(o)->file;
            // Never skips beyond the file's end. With 0 as the answer the library reads the bytes
            // instead of skipping them.
            n = std::min<la_int64_t>(n, file.FileSize64() - file.PosActual64());
            return file.Skip(n) ? n : 0;
        });
        archive_read_set_callback_data(tar.get(), &tarBytes);
        if (archive_read_open1(tar.get()) != ARCHIVE_OK) throw "the tar file is damaged";
        archive_entry* header;
        int state;
        while ((state = archive_read_next_header(tar.get(), &header)) == ARCHIVE_OK ||
               state == ARCHIVE_WARN) {
            const auto type = archive_entry_filetype(header);
            const char* name = archive_entry_pathname(header);
            const bool link = archive_entry_hardlink(header) || (type != AE_IFREG && type != AE_IFDIR);
            // Lee later takes the content as one run of bytes from Pos on. Links have no such
            // content and sparse files are stored in pieces, so both are left out.
            if (!name || link || archive_entry_sparse_count(header) > 0) continue;
            ArchiveEntry e;
            e.Nombre = EntryName(name);
            // The header has just been consumed, so the count of bytes read so far is where the
            // content begins.
            e.Pos = archive_filter_bytes(tar.get(), 0);
            e.Tamanyo = archive_entry_size(header);
            e.Date = archive_entry_mtime(header);
            if (e.Tamanyo < 0 || e.Tamanyo > f.FileSize64() - e.Pos) throw "the tar file is cut short";
            Anyade(d, std::move(e));
        }
        if (state != ARCHIVE_EOF) throw "the tar file is damaged";
    }
};

bool ArchiveEntry::IsFolder() const { return Nombre.strlen() > 0 && Nombre[Nombre.strlen() - 1] == '/'; }

void ArchiveDirectory::Index() {
    // Names that CleanEntryName refuses are removed, and the first of them is kept in bad_. This
    // must come before order_ is filled, because order_ holds positions in entries_.
    std::erase_if(entries_, [this](ArchiveEntry& e) {
        DString clean = e.Nombre;
        const bool isGood = CleanEntryName(clean);
        if (isGood)
            e.Nombre = clean;
        else if (bad_.strlen() == 0 && e.Nombre != "./")  // that one is the target folder itself
            bad_ = e.Nombre;
        return !isGood;
    });
    order_.resize(entries_.size());
    std::iota(order_.begin(), order_.end(), 0u);
    // Stable, so names that differ only in case keep the archive's order, on which Busca relies.
    std::stable_sort(order_.begin(), order_.end(), [this](uint32_t a, uint32_t b) {
        return Dstrcmpi(entries_[a].Nombre, entries_[b].Nombre) < 0;
    });
}

// Prefers the exact name, then the first that differs only in case. With "Readme" and "README"
// stored in this order, "README" finds the second and "readme" the first. The pointer leads into
// entries_ and lives as long as the directory.
const ArchiveEntry* ArchiveDirectory::Busca(const char* name) const {
    auto i = std::lower_bound(order_.begin(), order_.end(), name, [this](uint32_t a, const char* n) {
        return Dstrcmpi(entries_[a].Nombre, n) < 0;
    });
    const ArchiveEntry* first = nullptr;
    for (; i != order_.end() && Dstrcmpi(entries_[*i].Nombre, name) == 0; ++i) {
        if (entries_[*i].Nombre == name) return &entries_[*i];
        if (!first) first = &entries_[*i];
    }
    return first;
}

// Unpacks what stands in the archive from a place on.
class ArchiveReader::Inflater {
public:
    // The input buffer takes at most 256 KiB, and less for a smaller entry. missing_ counts the
    // packed bytes still in the file, so reading stops at the entry's end.
    Inflater(TFicheroZKV& file, long long compressed)
        : file_(file), missing_(compressed), entry_(std::min<long long>(compressed, 4 * kBlock)) {
        // Negative window bits mean bare deflate data without the zlib header, which is how zip
        // stores it.
        if (inflateInit2(&z_, -MAX_WBITS) != Z_OK) throw std::bad_alloc();
    }
    ~Inflater() { inflateEnd(&z_); }
    Inflater(const Inflater&) = delete;
    Inflater& operator=(const Inflater&) = delete;

    long long Lee(void* buf, long long n) {
        z_.next_out = static_cast<Bytef*>(buf);
        z_.avail_out = static_cast<uInt>(std::min<long long>(n, INT_MAX));
        const uInt asked = z_.avail_out;
        // Ends when the buffer is full, the stream is over or the data is bad; with no input left
        // inflate gives Z_BUF_ERROR, which ends it too. The caller sees only a short count, and
        // CloseEntry turns that into an error. Between two calls nobody may move the file, as the
        // next block is read from where it stands.
        for (int state = Z_OK; state == Z_OK && z_.avail_out > 0;) {
            if (z_.avail_in == 0) {
                const long long k = file_.ReadUpTo(
                    entry_.data(), std::min<long long>(missing_, static_cast<long long>(entry_.size())));
                missing_ -= k;
                z_.next_in = entry_.data();
                z_.avail_in = static_cast<uInt>(k);
            }
            state = inflate(&z_, Z_NO_FLUSH);
        }
        return asked - z_.avail_out;
    }

private:
    TFicheroZKV& file_;
    long long missing_;
    std::vector<Bytef> entry_;
    // Must be zeroed before inflateInit2, which then uses zlib's own memory functions.
    z_stream z_{};
};

ArchiveReader::ArchiveReader() = default;
ArchiveReader::~ArchiveReader() = default;

// Always false, so that callers can return it directly. Before the first OpenEntry the entry's
// name is empty and left out.
bool ArchiveReader::Fail(DString& error, const char* reason) const {
    error << file_.Nombre();
    if (entry_.Nombre.strlen() > 0) error << ", " << entry_.Nombre;
    error << ": " << Told(reason);
    return false;
}

bool ArchiveReader::Abre(const TStringNomFitx& file, DString& error,
                         std::shared_ptr<const ArchiveDirectory> known) {
    if (!file_.Abre(file, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary, &error)) return false;
    try {
        // A known directory is used without a check, so it must come from this same file.
        directory_ = known ? std::move(known) : DirectoryReader::Lee(file_);
    } catch (const char* reason) {
        return Fail(error, reason);
    }
    return true;
}

bool ArchiveReader::OpenEntry(const ArchiveEntry& entry, DString& error) {
    // A copy, because for a zip the place of the content is worked out below and stored in it.
    entry_ = entry;
    read_ = 0;
    crc_ = 0;
    inflater_ = nullptr;
    if (directory_->Kind() == ArchiveDirectory::Tipo::Zip) {
        // Signature, version, flags, method, 16 bytes that the directory repeats, lengths of name and extra
        // field
        uint16_t header[15];
        if (!file_.LeeBytesPos(entry.Header, header, sizeof header) || std::memcmp(header, "PK\3\4", 4) != 0)
            return Fail(error, "it is damaged");
        const int method = le16toh(header[4]);
        // Bit 0 of the flags marks an encrypted entry.
        if (le16toh(header[3]) & 1) return Fail(error, "it is protected by a password");
        if (method != 0 && method != Z_DEFLATED) return Fail(error, "it is packed in an unknown way");
        // The lengths come from this header, as its extra field may differ from the directory's. A
        // header at 1000 with a name of 8 bytes and an extra field of 28 gives 1000 + 30 + 8 + 28
        // = 1066.
        entry_.Pos =
            entry.Header + static_cast<long long>(sizeof header) + le16toh(header[13]) + le16toh(header[14]);
        if (method == Z_DEFLATED) inflater_ = std::make_unique<Inflater>(file_, entry.Compressed);
    }
    // Done for both kinds of content: Lee and the Inflater read on from the current position.
    return file_.Posicionate64(entry_.Pos) || Fail(error, "the archive is cut short");
}

// Where the content stands unpacked in the archive, or -1 when it must be inflated. It holds for
// the entry opened last.
long long ArchiveReader::Place() const { return inflater_ ? -1 : entry_.Pos; }

long long ArchiveReader::Lee(void* buf, long long n) {
    // Never gives more than the directory promised, even if the packed data would go on.
    n = std::min(n, entry_.Tamanyo - read_);
    if (n <= 0) return 0;
    n = inflater_ ? inflater_->Lee(buf, n) : file_.ReadUpTo(buf, n);
    crc_ = static_cast<uint32_t>(crc32_z(crc_, static_cast<const Bytef*>(buf), n));
    read_ += n;
    return n;
}

bool ArchiveReader::CloseEntry(DString& error) {
    // A tar keeps no checksum of the content, so there only the length is checked. An entry that
    // wasn't read to its end counts as damaged, so this is to be called after Lee has given 0.
    const bool withoutCrc = directory_->Kind() == ArchiveDirectory::Tipo::Tar;
    if (read_ < entry_.Tamanyo || (crc_ != entry_.Crc32 && !withoutCrc)) return Fail(error, "it is damaged");
    return true;
}

bool ArchiveReader::Extract(const ArchiveEntry& entry, const TStringNomFitx& target, DString& error,
                            TMonitorProc* monitor) {
    // The entry is opened first, so one that can't be read leaves the target untouched.
    if (!OpenEntry(entry, error)) return false;
    TFicheroZKV out;
    if (!out.Abre(target, TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary, &error)) return false;
    std::vector<char> block(4 * kBlock);
    bool ok = true;
    for (long long n; ok && (n = Lee(block.data(), static_cast<long long>(block.size()))) > 0;) {
        // A failed write ends the loop with ok false. CloseEntry is then passed over, since it
        // would call the half read entry damaged.
        ok = out.PonTokenBin(block.data(), n);
        if (TMonitorProc::HayStop(monitor)) {
            error << Told("Operation canceled");
            out.CierraEx(false);
            return false;
        }
    }
    // A failed write is told by closing.
    if (ok && !CloseEntry(error)) {
        out.CierraEx(false);
        return false;
    }
    return out.CierraEx(true, &error);
}

TStringNomFitx TemporaryName() {
    TStringNomFitx name;
    if (name.SetTempFile()) return name;
    // The second way only makes up a name in the system's temporary folder and creates no file
    // there. ec keeps temp_directory_path from throwing.
    std::error_code ec;
    DString random;
    random.RandomText(10);
    name = (std::filesystem::temp_directory_path(ec) / random.c_str()).c_str();
    return name;
}
