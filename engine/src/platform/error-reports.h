// Error reports: the last ways to say something when the program may not live much longer.
#pragma once

#include <string>

namespace zq::platform {

inline constexpr char error_log_file_name[] = "ErrorLog.txt";
inline constexpr char out_of_memory_message[] = "Out of memory!\r\nYour hard disk may be full\r\n";

// Takes over from standard error; null gives it back.
void set_error_sink(void (*sink)(const char* text));
void show_error_message(const char* text);

// Where the error log belongs, given the program's folder: beside an application bundle, never inside it.
std::string error_log_directory(const char* base);
// `folder` ends with its separator. The file is closed after each text, so a crash loses nothing.
bool append_error_log(const char* folder, const char* text);

// Prints to standard error; lines of two threads never mix. Returns what printf does.
[[gnu::format(printf, 1, 2)]] int log_message(const char* format, ...);

}  // namespace zq::platform
