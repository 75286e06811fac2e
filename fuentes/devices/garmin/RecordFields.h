#pragma once
#include <cstring>
#include <string>

#include "base/DString.h"
#include "files/io/ByteReader.h"

struct TPuntoCoord;

// The fields that Garmin's records are made of, for the sources of this folder. Offsets count bytes.
namespace garmin {

static_assert(std::endian::native == std::endian::little);

inline constexpr float kNoAltitude = -9999, kNoValue = 1.0e25f;

// 0 beyond its end
template <class T>
T Get(std::string_view record, size_t at) {
    ByteReader in(record);
    in.Seek(int64_t(at));
    return in.Read<T>();
}

template <class T>
void Put(std::string& record, size_t at, T value) {
    record.replace(at, sizeof value, reinterpret_cast<const char*>(&value), sizeof value);
}

void RequireSize(std::string_view record, size_t size, int number);

// In semicircles. False: it is no place on earth. The altitude stays.
bool GetPosition(std::string_view record, size_t at, TPuntoCoord& position);
void PutPosition(std::string& record, size_t at, const TPuntoCoord& position);
float GetAltitude(std::string_view record, size_t at);
float BelowWater(float altitude, float depth);  // a real depth stands for it

uint32_t Transforma_Tiempo_Garmin(double secondsSince1970);
double Inv_Transforma_Tiempo_Garmin(double garminSeconds);

DString FromDevice(std::string_view bytes);  // up to a zero
DString SoftwareText(int hundredths);        // "3.20"
std::string ToDevice(DString text);
DString Str_de_GarminFijo(std::string_view record, size_t at, size_t width);
void Str_a_GarminFijo(std::string& record, size_t at, size_t width, DString text);  // capitals, up to a "."

}  // namespace garmin
