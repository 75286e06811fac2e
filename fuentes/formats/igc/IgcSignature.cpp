/*
 * Signs a track file while it is being written, and keeps the signature good when lines are
 * appended later. The bytes that pass through the file are hashed by a hook, which is in place
 * just while the caller's `write` runs; the record then goes out behind them, unhashed. Taking the
 * record works on a copy of the digest, so the running one still stands for the file without its
 * record. Appending resumes from that state if it fits the file, and otherwise reads the file
 * again from its start.
 */
#include "formats/igc/IgcSignature.h"

#include <md5.h>

#include "formats/FileWork.h"
#include "formats/RecordText.h"
#include "tracks/TVolGPS.h"

namespace {

constexpr std::string_view kTag = "GAA23DE96", kFormerTag = "GAA23DE95";
constexpr std::string_view kKey = "744083303198440901";
// 9 characters of tag, 32 hexadecimal digits for 16 bytes, and the line end. AppendSigned looks
// for the record exactly this far before the end of the file, so the length must follow what Write
// puts out.
constexpr int kRecordLine = int(kTag.size() + 2 * MD5_DIGEST_LENGTH + kLineEnd.size());

using RunningSignature = TDatosFirmaIGC_md5_FicheroZKV;

bool Write(TVolGPS& track, RunningSignature& signature, TFicheroZKV& file,
           const std::function<bool()>& write) {
    signature.posicion = -1;  // after a failure the digest is ahead of the file
    signature.ConnectToFitx(file);
    const bool written = write();
    // Cleared before the record is written, or the record would enter its own digest; also after a
    // failed `write`, so that the file doesn't keep a pointer to the signature.
    file.FuncOut = nullptr;
    if (!written) return false;
    const int position = file.PosActual();
    track.registro_g = signature.Fin();
    if (!(RecordText() << track.registro_g.View() << kLineEnd).WriteTo(file)) return false;
    // Where the record starts, not where it ends: the next append overwrites from here.
    signature.posicion = position;
    return true;
}

// Empty if the read fails. To both callers that means no match: no tag is found, or the digest is
// that of no bytes.
std::string ReadBytes(TFicheroZKV& file, int from, int count) {
    std::string bytes(size_t(count), '\0');
    return file.LeeBytesPos(from, bytes.data(), count) ? bytes : std::string();
}

// Brings the digest up to the record at `position`; false: that isn't the record of what stands before it.
bool CatchUpWithFile(RunningSignature& signature, TFicheroZKV& file, int position,
                     const std::string& record) {
    // Compares by prefix, since the record as read from the file still has its line end.
    const auto matches = [&] { return record.starts_with(signature.Fin().View()); };
    if (signature.posicion == position && matches()) return true;
    const std::string bytes = ReadBytes(file, 0, position);
    signature.Reset();
    signature.Anyade(bytes.data(), int(bytes.size()));
    return matches();
}

}  // namespace

TDatosFirmaIGC_md5_FicheroZKV::TDatosFirmaIGC_md5_FicheroZKV() : contexto(std::make_unique<MD5Context>()) {
    Reset();
}

TDatosFirmaIGC_md5_FicheroZKV::~TDatosFirmaIGC_md5_FicheroZKV() = default;

void TDatosFirmaIGC_md5_FicheroZKV::Reset() { MD5Init(contexto.get()); }

void TDatosFirmaIGC_md5_FicheroZKV::Anyade(const char* bytes, int count) {
    // A negative count would turn into a huge size_t.
    if (count > 0) MD5Update(contexto.get(), reinterpret_cast<const uint8_t*>(bytes), size_t(count));
}

void TDatosFirmaIGC_md5_FicheroZKV::ConnectToFitx(TFicheroZKV& file) {
    file.FuncOut = func_out_firma_IGC;
    file.OutFunctionData = this;
}

DString TDatosFirmaIGC_md5_FicheroZKV::Fin(char first) const {
    // Finishing a digest ends it, so the key and the padding go into a copy.
    MD5Context keyed = *contexto;
    uint8_t digest[MD5_DIGEST_LENGTH];
    MD5Update(&keyed, reinterpret_cast<const uint8_t*>(kKey.data()), kKey.size());
    MD5Final(digest, &keyed);
    return DString() << first << ToText(kTag.substr(1)) << DString::Hexadecimal(digest, sizeof digest);
}

int func_out_firma_IGC(void* signature, char* bytes, int count) {
    static_cast<RunningSignature*>(signature)->Anyade(bytes, count);
    return 1;
}

bool TFirmaVarnoIGC::EsFirma_Varno_GPS(const DString& record) {
    return record.View().starts_with(kTag) || record.View().starts_with(kFormerTag);
}

bool TFirmaVarnoIGC::Verifica_Firma_Fichero(const void* bytes, int count, const DString& record) {
    if (!record.View().starts_with(kTag)) return false;
    DString digits = record.SubString(kTag.size());
    // Taking out each "G" along with the line ends joins digits that are spread over several G
    // records; hexadecimal digits have no "G" to lose.
    digits.Elimina_Caracteres_Todos("G\r\n\t ");
    RunningSignature signature;
    signature.Anyade(static_cast<const char*>(bytes), count);
    return signature.Fin().View().substr(kTag.size()) == digits.View();
}

std::string_view SignedPart(std::string_view file) {
    size_t at = file.find('G');
    // A "G" counts only at the start of a line: in "HFGPS" it is passed over, in "AXXX\r\nGAB" the
    // first 6 bytes are returned. Without such a line, `at` is npos and the whole text comes back.
    while (at != file.npos && at > 0 && file[at - 1] != '\n' && file[at - 1] != '\r')
        at = file.find('G', at + 1);
    return file.substr(0, at);
}

bool WriteSigned(TVolGPS& track, TFicheroZKV& file, const std::function<bool()>& write) {
    RunningSignature signature;
    return track.firma_propia ? Write(track, signature, file, write) : write();
}

bool AppendSigned(TVolGPS& track, TFicheroZKV& file, const std::function<bool()>& write) {
    const int size = file.FileSize(), position = size - kRecordLine;
    const std::string record = position > 0 ? ReadBytes(file, position, kRecordLine) : std::string();
    const bool has_record = record.starts_with(kTag);
    if (!track.firma_en_curso) track.firma_en_curso = std::make_unique<RunningSignature>();
    RunningSignature& signature = *track.firma_en_curso;
    const bool signs = has_record && track.firma_propia && CatchUpWithFile(signature, file, position, record);
    // Comes after the reads above, so that writing starts at the record's place wherever they left
    // the file. The old record goes even if the file continues unsigned, as it wouldn't fit the
    // longer file.
    if (!file.Posicionate(has_record ? position : size) || (has_record && !file.SetEndOfFile())) return false;
    if (signs) return Write(track, signature, file, write);
    track.CancelaFirmaIGC_ModifPuntos();
    return write();
}
