#pragma once

// The servers that this program's online services run on.
//
// Nobody runs them yet: names that end in ".invalid" never lead anywhere. Whoever does changes them here.
namespace servicios {

inline constexpr char HOST_WEB[] = "www.varnogps.invalid";       // downloads, accounts, web pages
inline constexpr char HOST_HAL[] = "hal.varnogps.invalid";       // friends, live tracking
inline constexpr char HOST_EMISION[] = "live.varnogps.invalid";  // takes and hands out positions
inline constexpr char HOST_WEATHER[] = "weather.varnogps.invalid";
inline constexpr char URL_AMIGOS[] = "friends.varnogps.invalid";
inline constexpr char SUPPORT_PAGE[] = "support.varnogps.invalid";
inline constexpr char CONTACT_EMAIL[] = "info@varnogps.invalid";

}  // namespace servicios
