#pragma once
#include <compare>
#include <concepts>

#include "base/DString.h"
#include "base/Vectors.h"

// Dates, times of day, spans and stopwatches.
//
// `TTemps` holds calendar fields and knows no time zone; `TTempsUTC` and
// `TTempsLocal` say which clock the fields follow; `TTemps64_UTC` is the compact
// form, seconds since 1970. All fields zero is the empty time; it sorts first.
// Writers replace the text they are given; seconds are cut, never rounded up.
// Readers take two-digit years up to 50 as 20yy, others as 19yy.

class TTemps;

enum EIntervalosTemps { IT_Year, IT_Month, IT_Week, IT_Day };  // a week begins on Monday

// A span of time in seconds, negative ones included.
struct TDifTemps {
    double segs;

    TDifTemps(double s = 0) : segs(s) {}
    operator double() const { return segs; }
    TDifTemps& operator+=(double s) {
        segs += s;
        return *this;
    }
    TDifTemps& operator-=(double s) {
        segs -= s;
        return *this;
    }

    // "-26:05:09.120": hours are not wrapped
    void A_str_Hora(DString& t, bool h, bool m, bool s, bool ms) const;
    void A_str_Simple(DString& t) const;  // in the largest unit that fits: "90 s" is "1.5 min"
    bool Lee_Hora(const char* t);         // [-]hh:mm[:ss]
};

// A UTC time as seconds since 1970; compares and subtracts as a number.
struct TTemps64_UTC {
    double segs;

    TTemps64_UTC(double s = 0) : segs(s) {}
    TTemps64_UTC(const TTemps& utc);
    operator double() const { return segs; }
    TTemps64_UTC& operator+=(double s) {
        segs += s;
        return *this;
    }
    TTemps64_UTC& operator-=(double s) {
        segs -= s;
        return *this;
    }
    void Set_Ahora();
};

class TTemps {
public:
    int Dia = 0, Mes = 0, Anyo = 0, Hora = 0, Minuto = 0;
    float Segundo = 0;

    TTemps() = default;
    // a year of 50..99 is 19yy, one below 50 is 20yy
    TTemps(int year, int month, int day, int h, int m, float s);
    explicit TTemps(double segs1970);
    TTemps(const TTemps64_UTC& t);

    bool operator==(const TTemps& t) const = default;
    std::partial_ordering operator<=>(const TTemps& t) const;
    TTemps& operator+=(const TDifTemps& d);
    TTemps& operator-=(const TDifTemps& d);

    bool Es_NULL() const;
    bool Es_Valido() const;  // a real date of the years 1971 to 9998; second 60 is allowed

    double Segs1970() const;  // the fields taken as UTC; 0 when empty
    double SegsTot() const;   // the same
    void SetSegs1970(double segs);
    bool Get_Temps_Pascal(double& days) const;  // days since 30 December 1899; false when empty
    void Set_Temps_Pascal(double days);

    void Set_Ahora();                    // the local time, whole seconds
    void Set_Fecha(const TTemps& date);  // takes the date only
    void Set_Hora(const TTemps& hour);   // takes the time of day only
    void Normalizate();                  // carries what overflows into the next larger field

    int Dia_Semana() const;                        // 1 Monday .. 7 Sunday
    static int Dias_del_Mes(int month, int year);  // -1 for a month that doesn't exist
    void SetInicioIntervalo(EIntervalosTemps i);   // back to the start of the year, month, week or day
    void IncreIntervalo(EIntervalosTemps i);       // one of them on

    void A_str_Hora(DString& t, bool h, bool m, bool s, bool ms) const;  // chosen parts of 08:05:09.123
    void A_Str_aaaa_mm_dd(DString& t) const;                             // 2024-03-05
    void A_Str_aaaammdd(DString& t) const;                               // 20240305
    void A_str_aaaa_mm_dd_hora(DString& t, bool segs = true) const;      // 2024-03-05 08:05:09
    void A_str_dd_mm_aaaa(DString& t) const;                             // 05-03-2024
    void A_str_dd_mm_aaaa_hora(DString& t) const;                        // 05-03-2024   08:05:09
    void A_Str_dd_mm_aa(DString& t, const char* sep = nullptr) const;    // 050324, sep between the parts
    void A_str_mm_aa(DString& t, const char* sep = nullptr) const;       // 0324, sep between the parts
    void A_Str_dd_mmm_aa(DString& t) const;                              // 05-MAR-24
    void A_Str_dd_mmm_aaaa(DString& t) const;                            // 05-MAR-2024
    void A_str_dd_mmm_aa__hora(DString& t) const;                        // 05-MAR-24 08:05:09
    void A_str_dd_mmm_aa__hora_mseg(DString& t) const;                   // 05-MAR-24 08:05:09.123
    void A_str_dd_mmm_aaaa__hora(DString& t) const;                      // 05-MAR-2024 08:05:09
    void A_Str_ddmmaaaa_hora(DString& t) const;                          // 05032024 08:05:09
    void A_str_GPX(DString& t) const;                                    // 2024-03-05T08:05:09Z

    bool Lee_Hora(const char* t);  // h:m:s; both colons needed, else nothing changes; the date stays
    bool Lee_Fecha_aaaa_mm_dd(const char* t);                         // parts by - / . :
    bool Lee_Fecha_aaaa_mm_dd_hora(const char* t, const char* seps);  // empty when unreadable
    // day month year by - / . ; month first is understood when only that fits
    bool Lee_Fecha_mm_aa(const char* t);
    bool Lee_Fecha_mmm_aa(const char* t);    // 05-MAR-24
    bool Lee_Fecha_mmm_Hora(const char* t);  // 05-MAR-2024 08:05:09
    bool Lee_Fecha_X(const char* t);         // any of these dates; the time of day stays
};

// Seconds from b to a; two empty times are 0 apart, an empty and a real one 268435455.
TDifTemps TimeDifference(const TTemps& a, const TTemps& b);

template <std::derived_from<TTemps> T>
TDifTemps operator-(const T& a, const TTemps& b) {
    return TimeDifference(a, b);
}
template <std::derived_from<TTemps> T>
T operator+(T t, const TDifTemps& d) {
    t += d;
    return t;
}
template <std::derived_from<TTemps> T>
T operator-(T t, const TDifTemps& d) {
    t -= d;
    return t;
}

// UTC minus local time in seconds, summer time included: -3600 one hour east of
// Greenwich. It applies wherever an element has no offset of its own.
extern TDifTemps hora_local_global;
void Calcula_Hora_Local();  // asks the system again

struct TTempsUTC : TTemps {
    using TTemps::TTemps;
    TTempsUTC() = default;
    TTempsUTC(const TTemps& t) : TTemps(t) {}

    void Set_Ahora();    // with microseconds
    bool Set_Hora_PC();  // sets the computer's clock; false when the system refuses
};

struct TTempsLocal : TTemps {
    using TTemps::TTemps;
    TTempsLocal() = default;
    TTempsLocal(const TTemps& t) : TTemps(t) {}  // the fields as they are
    // utc - difference, without one the system's at that moment; empty stays empty
    TTempsLocal(const TTempsUTC& utc);
    TTempsLocal(const TTempsUTC& utc, const TDifTemps& difference);
    TTempsLocal(const TTemps64_UTC& utc);
    TTempsLocal(const TTemps64_UTC& utc, const TDifTemps& difference);

    bool Es_Hoy() const;
};

void Get_HoraLocal_Data(TDifTemps& difference, bool& summerTime);  // `summerTime` is left as given
void Set_HoraLocal_Dif(const TDifTemps& difference);               // no effect: the system decides
void Set_HoraLocal_Verano();                                       // no effect either

// Without a difference: the system's at that moment, which may lie in summer time while today doesn't. Times
// of day without a date take today's.
void Pasa_a_Local(const TTemps& utc, TTemps& local);
void Pasa_a_Local(const TTemps& utc, TTemps& local, const TDifTemps& difference);  // utc - difference
void Pasa_a_UTC(const TTemps& local, TTemps& utc);
void Pasa_a_UTC(const TTemps& local, TTemps& utc, const TDifTemps& difference);  // local + difference
bool Mismo_Dia(const TTemps& a, const TTemps& b);
DString Set_Temps_GPX(const TTemps& t);
bool Lee_Temps_GPX(const char* t, TTemps& out);  // the "Z" may be missing; empty when unreadable

// The time zones that a user may choose from, west to east.
struct TTimeZonesZKV {
    DString nombre;
    double secondsEast;  // local minus UTC
    bool summerTime;     // has summer time
};
void Enum_TimeZone_Names(VectorS<TTimeZonesZKV>& zones);

// An interval that is widened time by time; empty at first.
struct TIntervalTemps {
    TTemps ini, fin;
    void Incrementa(const TTemps& t);
};

struct TIntervalTempsUTC {
    TTemps64_UTC ini, fin;
    void ModificaIntervalo(const TTemps64_UTC& t);  // widens it to hold t
    bool Pertenece(const TTemps64_UTC& t) const;    // both ends included
    TIntervalTempsUTC& Normalizate();               // puts the two in order
};

// Counts the finished runs and the running one. `Start` while it runs begins the
// running part again only when `restart` was given.
class TCronometro {
public:
    explicit TCronometro(bool start = false, bool restart = false);
    void Start();
    void Stop();
    void Reset();
    double TiempoPasado() const;  // seconds
    float TiempoPasadoMs() const;

private:
    double start_ = -1;  // seconds of the monotonic clock, -1 while stopped
    double total_ = 0;
    bool restart_;
};
