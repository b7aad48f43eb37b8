#pragma once
// Tables and arrays in shared memory, without the notices that entities give on top. plinx/Reader.h tells how their
// files work and what other processes see of them. The tables stand in plinx/Map.h.
//
// What users rely on:
//  - A new table or array is private memory and fully usable. Opened for writing it takes over what its file holds,
//    however the last writer ended; opened for reading it follows the writer, who may come later.
//  - A file that is damaged or of another layout gives way to an empty one, with a trace.
//  - Who opens a file for writing takes it from its former writer.
//  - What has no room in a file is private until there is some.

#include "plinx/Mem.h"
#include "vek/Trace.h"
#include "vek/Written.h"

namespace Plinx {

class Storage {
 public:
   void doCorruptionDetected( Vek::String const & message ) const; // traces

 protected:
   static void tell( char const * problem, Vek::String const & path ); // traces

   static U64 newBirth();

   bool room( U64 bytes ); // false: no more than before, with a trace

   Vek::String path_; // empty: private memory
   Mapping mapping_;
};

// Numbers under U32 indexes. It grows where it is, and its pages take memory only once they hold something.
template<class T>
class Array : public Storage {
 public:
   bool writerIs( Vek::String const & path ) { // keeps size and contents; false: there can be no such file
      Vek::String const file = arrayPath( Mem::root(), path );
      Mapping mapping = Mem::mapFile( file, headerSize );
      if( mapping && header( mapping )->format && !arraySize<T>( mapping ) ) {
         tell( "Starts afresh: ", file );
         ++header( mapping )->replaced;
         unlink( file.c_str() );
         mapping = Mem::mapFile( file, headerSize );
      }
      cleanupAndDetach();
      if( !mapping ) {
         tell( "Cannot be made: ", file );
         return false;
      }
      path_ = file;
      mapping_ = std::move( mapping );
      data_ = reinterpret_cast<T *>( mapping_.data() + headerSize );
      header( mapping_ )->recordSize = sizeof( T );
      header( mapping_ )->format = ArrayHeader::expected;
      header( mapping_ )->replaced = 0; // its writer may have died while he emptied it
      size_ = *arraySize<T>( mapping_ );
      return true;
   }

   void readerIs( Vek::String const & path ) {
      cleanupAndDetach();
      Mem::guard();
      reader_.emplace( Mem::root(), path );
   }

   // 0 beyond the end.
   T operator[]( U32 index ) const { return index < size_ ? data_[ index ] : reader_ ? ( *reader_ )[ index ] : T(); }

   T const & own( U32 index ) const { // the same in place, for who writes it. It holds until the array grows
      static T const none{};
      return index < size_ ? data_[ index ] : none;
   }

   // False: beyond the end, and nothing happens.
   bool is( U32 index, T const & value ) {
      if( index >= size_ )
         return false;
      data_[ index ] = value;
      Vek::written();
      return true;
   }

   template<class D>
   bool inc( U32 index, D const & delta ) {
      if( index >= size_ )
         return false;
      data_[ index ] += delta;
      Vek::written();
      return true;
   }

   T * data() { return data_; } // holds until the array grows; null for readers

   U32 size() const { return reader_ ? reader_->size() : size_; }

   // Numbers within both sizes stay, new ones are 0. False: no room, and the size stays.
   bool resize( U32 size ) {
      VEK_ASSERT( !reader_, "not open for writing" );
      U64 const bytes = headerSize + U64{ size } * sizeof( T );
      if( bytes > mapping_.size() && !room( bytes ) )
         return false;
      data_ = reinterpret_cast<T *>( mapping_.data() + headerSize );
      if( size < size_ )
         zero( size );
      size_ = size;
      header( mapping_ )->size = size;
      return true;
   }

   // All from there on become 0, and take no memory.
   void zero( U32 first = 0 ) {
      if( first >= size_ )
         return;
      ++header( mapping_ )->emptied;
      ++header( mapping_ )->replaced;
      Mem::zero( reinterpret_cast<std::byte *>( data_ + first ), U64{ size_ - first } * sizeof( T ) );
      --header( mapping_ )->replaced;
   }

   void cleanupAndDetach() { *this = {}; } // reads give 0 until it is opened again; the file stays

 private:
   static ArrayHeader * header( Mapping const & mapping ) {
      return reinterpret_cast<ArrayHeader *>( mapping.data() );
   }

   mutable std::optional<ArrayReader<T>> reader_;
   T * data_ = nullptr;
   U32 size_ = 0;
};

} // namespace Plinx

#include "plinx/Map.h"
