/*
 * Packs, sends, receives and checks Garmin's packets on a serial port. Genera_Str builds the frame
 * that Transmite sends. On the way in, Recibe skips noise with FindFrame, gets the frame with
 * single DLE bytes from ReadFrame and lets Rellena_Rx check and unpack it. TransrecACK joins both
 * directions for one packet and its acknowledgement. Recibe itself acknowledges nothing; that
 * takes a call of Acknowledge.
 */
#include "devices/garmin/GarminLink.h"

#include "devices/ports/TPuertoCom.h"
#include "files/io/ByteReader.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"

namespace garmin {
namespace {

constexpr char kDle = 0x10, kEtx = 0x03;
// The overhead is DLE, id, size, checksum, DLE and ETX, 6 bytes around at most 255 of data, so the
// longest frame has 261.
constexpr size_t kFrameOverhead = 6, kLongestFrame = 255 + kFrameOverhead, kMostSkipped = 168;

// Chosen so that the bytes and their checksum add up to 0 in the lowest 8 bits: 10, 2, 7 and 0
// make 19, which gives 237, and 19 + 237 = 256.
char Calcula_Checksum_Garmin(std::string_view bytes) {
    unsigned sum = 0;
    for (const char byte : bytes) sum += uint8_t(byte);
    return char(-sum);
}

DString THexDump(std::string_view bytes) {
    DString text = DString("L=") << bytes.size() << " ";
    for (const char byte : bytes) text << int(uint8_t(byte)) << ",";
    return text;
}

// Up to a DLE that neither ends a frame nor is doubled.
bool FindFrame(TPuertoCom& port, int timeOut, TErrorPr& error) {
    // Looks at two bytes but drops only one at a time, so that a start at the second isn't missed.
    // On success the DLE is still pending, for ReadFrame to take.
    for (size_t skipped = 0; skipped < kMostSkipped; skipped++, port.Consume(1)) {
        if (!port.Await(2, timeOut)) {
            // One byte left over is a message cut short; none at all is a unit that doesn't
            // answer.
            if (!port.Pending().empty())
                return error.Fail({true, "Mensaje RX corto", THexDump(port.Take(1, 0))});
            return error.Fail(TErrorPrNoResponde(DString("No response TProtocoloGarmin::Recibe 1 ")
                                                 << skipped << " " << timeOut));
        }
        const std::string_view bytes = port.Pending();
        if (bytes[0] == kDle && bytes[1] != kDle && bytes[1] != kEtx) return true;
    }
    return error.Fail({true, "Wrong data received from the GPS", THexDump(port.Pending().substr(0, 8))});
}

// Without the doubled bytes. False: it breaks off.
bool ReadFrame(TPuertoCom& port, int timeOut, std::string& frame) {
    frame = port.Take(1, timeOut);
    // Two bytes are needed to tell a doubled DLE from the end of the frame. The limit on the size
    // stops a stream in which no end comes.
    while (frame.size() <= kLongestFrame && port.Await(2, timeOut)) {
        const char byte = port.Pending()[0], next = port.Pending()[1];
        if (byte == kDle && next != kDle && next != kEtx)  // another frame may begin here
            throw_TErrorPr(true, "Error: Caracter no correcto tras 0x10", THexDump(frame));
        frame += byte;
        // A doubled DLE goes into the frame once but is consumed twice, and the closing DLE takes
        // its ETX with it.
        port.Consume(byte == kDle ? 2 : 1);
        if (byte == kDle && next == kEtx) return frame += kEtx, true;
    }
    return false;
}

}  // namespace

TPaqueteDatosGarmin TPaqueteDatosGarmin::OfNumber(Pid pid, int value) {
    // The low byte goes first: 300 becomes 0x2C, 0x01.
    return {pid, {char(value), char(value >> 8)}};
}

int TPaqueteDatosGarmin::Number() const { return ByteReader(datos).U16(); }

DString TPaqueteDatosGarmin::StrInfo() const {
    return DString("Pid=") << pid << " datos.len=" << datos.size();
}

// Size and checksum are those of the single bytes, and doubling comes last, so it covers the size
// and the checksum too. Command 7 becomes 10 0A 02 07 00 ED 10 03 in hexadecimal. The size has one
// byte, so `datos` mustn't exceed 255.
std::string TPaqueteDatosGarmin::Genera_Str() const {
    std::string body = std::string{char(pid), char(datos.size())} + datos, frame(1, kDle);
    body += Calcula_Checksum_Garmin(body);
    for (const char byte : body) frame.append(byte == kDle ? 2 : 1, byte);
    return frame + kDle + kEtx;
}

void TPaqueteDatosGarmin::Rellena_Rx(std::string_view frame) {
    if (frame.size() < kFrameOverhead)
        throw_TErrorPr(true, "Paquete erroneo, demasiado corto", THexDump(frame));
    const size_t size = uint8_t(frame[2]);
    if (frame.size() != size + kFrameOverhead)
        throw_TErrorPr(
            true, DString("Paquete de longitud discordante ") << frame.size() << " " << size + kFrameOverhead,
            THexDump(frame));
    // Id, size, data and checksum, `size` + 3 bytes, have to add up to 0. The length is checked
    // before, and the packet is changed only after the last check.
    if (Calcula_Checksum_Garmin(frame.substr(1, size + 3)))
        throw_TErrorPr(true, "Error de Checksum", THexDump(frame));
    pid = uint8_t(frame[1]);
    datos = frame.substr(3, size);
}

void Transmite(TPuertoCom& port, const TPaqueteDatosGarmin& packet) { port.Send(packet.Genera_Str()); }

void Acknowledge(TPuertoCom& port, int pid) { Transmite(port, TPaqueteDatosGarmin::OfNumber(PID_Ack, pid)); }

bool Recibe(TPuertoCom& port, TPaqueteDatosGarmin& packet, TErrorPr& error, int timeOut) {
    if (timeOut < 1) timeOut = Config->Com.Comm_Timeout_Garmin;
    if (!FindFrame(port, timeOut, error)) return false;
    std::string frame;
    if (!ReadFrame(port, timeOut, frame))
        return error.Fail({true, "Mensaje RX corto, en bucle Transrec", THexDump(frame)});
    packet.Rellena_Rx(frame);
    // A refusal is unpacked like other packets, so `packet` holds it even though the answer is
    // false.
    return packet.pid != PID_Refusal || error.Fail({true, PtrIdiomaDef->Comunicaciones[67],
                                                    packet.StrInfo()});  // "The GPS has refused the data"
}

TPaqueteDatosGarmin RecibeTh(TPuertoCom& port, int timeOut) {
    TPaqueteDatosGarmin packet;
    if (TErrorPr error; !Recibe(port, packet, error, timeOut)) throw error;
    return packet;
}

void TransrecACK(TPuertoCom& port, const TPaqueteDatosGarmin& packet, bool skip) {
    const auto expected = TPaqueteDatosGarmin::OfNumber(PID_Ack, packet.pid);
    // Drops what came earlier, so that an old packet can't pass for the answer.
    port.Vacia_Buffers();
    Transmite(port, packet);
    TPaqueteDatosGarmin reply;
    TErrorPr error;
    // A second packet is awaited only if the first arrived whole and was no refusal. After silence
    // `reply` is still empty, so it differs from `expected` and the error below is thrown.
    if (Recibe(port, reply, error) && skip && reply != expected) Recibe(port, reply, error);
    if (reply != expected) throw WrongAnswerError("No hay respuesta ACK al enviar Orden", reply.StrInfo());
}

void SendCommand(TPuertoCom& port, Command command, bool skip) {
    TransrecACK(port, TPaqueteDatosGarmin::OfNumber(PID_Command, command), skip);
}

}  // namespace garmin
